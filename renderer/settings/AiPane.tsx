/*
 * Builds the settings pane for AI: the local model and its context size, the compute device, the
 * server's status, and then the remote providers. One hook gathers the engine, server and device
 * state, and the rows only turn it into words. Server state comes both from a read through the
 * engine hook and from pushed events, and devices are read again with each state event. Context
 * sizes go straight to the settings store, keyed by model id. A problem with the engine disables
 * the local controls, while the providers' section stays as it is.
 */
import { type ReactNode, useEffect, useMemo, useState } from "react";
import type { LlamaDeviceState, LlamaModelsState, LlamaServerState } from "../../shared/llama";
import { LLAMA_MODELS } from "../../shared/local-models";
import { api } from "../api";
import { LlamaModelModal } from "../local-models/LlamaModelModal";
import { type ModelModalProps, quietly } from "../local-models/ModelDialog";
import { formatModelSize } from "../local-models/model-size";
import { changeSettings, useSetting } from "../stores/settings";
import { ActiveModelRow } from "./ActiveModelRow";
import {
  type ContextModel,
  describeContextSize,
  estimateKvGb,
  formatTokensShort,
  listContextSizes,
} from "./context-sizes";
import { FieldWithNote, Notice, Row, Select, StateField, Subheading } from "./controls";
import { oneAtATime } from "./one-at-a-time";
import { RemoteProvidersSection } from "./RemoteProvidersSection";
import { useLocalEngine } from "./useLocalEngine";

interface AiPaneProps {
  confirm: ModelModalProps["confirm"];
  /** The rows of the engine's settings. */
  children: ReactNode;
}

/** What answers in a chat: the engine on this machine, and the providers elsewhere. */
export function AiPane({ confirm, children }: AiPaneProps) {
  const { engine, server, devices } = useModelServer();
  const offered = useMemo(() => listOffered(engine.models), [engine.models]);
  // Undefined when no model is active or the models are not read yet; the context row is then left
  // out, as its sizes depend on the model.
  const activeModel = offered.find(({ id }) => id === engine.models?.active);
  // The test is against null, not for truth: an empty string is also a problem, one without words,
  // for which the notice falls back to its general sentence.
  const hasNoEngine = engine.problem !== null;
  return (
    <>
      {hasNoEngine && (
        <Notice>{engine.problem || "Offline AI is not yet available on this build."}</Notice>
      )}
      <Subheading>Model</Subheading>
      <ActiveModelRow
        description="Bigger models reason more carefully but want more RAM and patience. You can install several and switch between them."
        engine={engine}
        offered={offered}
        Dialog={LlamaModelModal}
        confirm={confirm}
      />
      {activeModel && <ContextRow model={activeModel} isDisabled={hasNoEngine} />}
      {children}
      <Row
        label="GPU/backend"
        description="Best-effort llama.cpp device discovery. Apple Silicon uses unified memory, so GPU memory is shared with system RAM."
      >
        <StateField
          state={hasNoEngine ? "Unavailable" : nameDevice(devices)}
          detail={hasNoEngine ? "" : detailDevices(devices)} // the notice above says why
        />
      </Row>
      <Row
        label="Status"
        description="The AI engine starts on demand and stops automatically after 10 minutes of inactivity to free memory. You can stop it manually here."
      >
        <StateField
          state={describeServer(server)}
          action={{
            label: "Stop engine",
            isDisabled: hasNoEngine || server.kind === "stopped",
            // The result isn't set here: the row changes when the server reports its new state as
            // an event.
            act: () => quietly(api.llama.stopServer()),
          }}
        />
      </Row>
      <RemoteProvidersSection />
    </>
  );
}

/** The engine with the server that runs its models, and what that can compute on. */
function useModelServer() {
  const [server, setServer] = useState<LlamaServerState>({ kind: "stopped" });
  // Null means not yet read, which the row shows as "Checking…".
  const [devices, setDevices] = useState<LlamaDeviceState | null>(null);
  // Made once, so that both callers share one wrapper and the effect below, which depends on it,
  // doesn't subscribe anew at every render.
  const readDevices = useMemo(
    () => oneAtATime(async () => setDevices(await api.llama.getDeviceState())),
    [],
  );
  const engine = useLocalEngine(api.llama, async () => {
    // Set before the devices are awaited, so the status row need not wait for the device check.
    setServer(await api.llama.getServerState());
    await readDevices();
  });
  // What onServerEvent returns is passed on to React as the effect's cleanup.
  useEffect(
    () =>
      api.llama.onServerEvent((event) => {
        if (event.kind !== "state") return;
        setServer(event.state);
        quietly(readDevices());
      }),
    [readDevices],
  );
  return { engine, server, devices };
}

/** All models that can be active, also those that the person has added from the hub. */
function listOffered(state: LlamaModelsState | null) {
  // Renames the two fields that differ, so that added models fit beside the built-in ones; the
  // rest, such as the id, passes through. With a null state only the built-in models are offered.
  const added = (state?.customModels ?? []).map(({ displayName, sizeBytes, ...model }) => ({
    ...model,
    label: displayName,
    sizeLabel: formatModelSize(sizeBytes),
  }));
  return [...LLAMA_MODELS, ...added];
}

interface ContextRowProps {
  model: ContextModel;
  isDisabled: boolean;
}

function ContextRow({ model, isDisabled }: ContextRowProps) {
  const { id, defaultContext } = model;
  // Only sizes that differ from the default are stored, so a missing entry means the default.
  const current = useSetting("llamaContextOverrides")[id] ?? defaultContext;
  return (
    <Row
      label="Context window"
      description="How many tokens the AI can hold in mind at once. Bigger handles longer notes and longer chats but uses more RAM. Restart the engine after changing."
    >
      <FieldWithNote
        note={`Currently: ${formatTokensShort(current)} tokens · ~${estimateKvGb(current, id)} KV cache`}
      >
        <Select
          value={String(current)}
          otherLabel={describeContextSize(current, model)}
          options={listContextSizes(model, current).map((size) => ({
            value: String(size),
            label: describeContextSize(size, model),
          }))}
          isDisabled={isDisabled}
          onChange={(size) => setContextSize(model, Number(size))}
        />
      </FieldWithNote>
    </Row>
  );
}

/**
 * Stores a size for one model and leaves those of the others alone. With a default of 8192,
 * choosing 16384 adds an entry under the id, and choosing 8192 again removes it, so the model
 * follows its default once more.
 */
function setContextSize({ id, defaultContext }: ContextModel, size: number): void {
  changeSettings((current) => {
    // Takes the entry out by copying the rest, since the current settings object must not be
    // changed in place.
    const { [id]: _before, ...others } = current.llamaContextOverrides;
    const llamaContextOverrides = size === defaultContext ? others : { ...others, [id]: size };
    return { ...current, llamaContextOverrides };
  });
}

function nameDevice(devices: LlamaDeviceState | null): string {
  if (!devices) return "Checking…";
  const { error, activeBackend, gpuLikelyAvailable } = devices;
  if (error) return "Device check failed";
  // Returned alone, as "CPU path · CPU fallback" would say the same thing twice.
  if (activeBackend === "CPU fallback") return activeBackend;
  // With a likely GPU and a backend called "Metal" this gives "GPU available · Metal"; without a
  // backend name, just the first half.
  const path = gpuLikelyAvailable ? "GPU available" : "CPU path";
  return activeBackend ? `${path} · ${activeBackend}` : path;
}

function detailDevices(state: LlamaDeviceState | null): string {
  if (!state) return "";
  if (state.error) return state.error;
  // Two devices at most, to keep the line short. Joining an empty list gives an empty string,
  // which brings up the fallback sentence.
  return state.devices.slice(0, 2).join(" · ") || "No llama.cpp devices reported.";
}

/**
 * There is no default case, so under strict type checks a new kind of server state fails to
 * compile until it gets its words here.
 */
function describeServer(server: LlamaServerState): string {
  switch (server.kind) {
    case "stopped":
      return "Stopped";
    case "starting":
      return "Starting…";
    case "ready":
      return `Running · ${server.baseUrl}`;
    case "crashed":
      return `Crashed: ${server.message}`;
  }
}
