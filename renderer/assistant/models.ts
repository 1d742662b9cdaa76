import type { ProviderModelInfo } from "../../shared/ai/keys";
import {
  describeProvider,
  REMOTE_PROVIDER_IDS,
  type RemoteProviderId,
} from "../../shared/ai/providers";
import type { LlamaModelsState } from "../../shared/llama";
import { isCustomLlamaModelId, LLAMA_MODELS } from "../../shared/local-models";
import type { AppSettings } from "../../shared/settings";
import { inferRemoteContextWindow } from "./context-windows";

/** The offline AI, as far as the back end has told of it. */
export interface LocalEngine {
  /** `null` while that is unknown. */
  isAvailable: boolean | null;
  models: LlamaModelsState | null;
}

/** What answers the next question. */
export interface ChosenModel {
  provider: string;
  isRemote: boolean;
  /** The remote model's id, as a rule left out for the offline AI. */
  model?: string;
  /** As the panel names it; `null` without one. */
  label: string | null;
  /** How many tokens it can read; 0 when unknown. */
  contextLimit: number;
  /** Why nobody can answer; `null` when somebody can. */
  problem: "no engine" | "no model" | "no key" | null;
}

/** Reads the chosen provider and model from the settings. */
export function readChosenModel(settings: AppSettings, engine: LocalEngine): ChosenModel {
  const { defaultProvider: provider, defaultModel, providers } = settings.ai;
  const entry = providers[provider];
  const model = defaultModel || entry?.defaultModel;
  if (provider !== "llama") {
    return {
      provider,
      isRemote: true,
      model,
      label: model?.trim() ? model : null,
      contextLimit: model ? inferRemoteContextWindow(model) : 0,
      problem: entry && entry.credentials.length > 0 ? null : "no key",
    };
  }
  const active = findLocalModel(engine.models?.active, engine.models);
  // What the back end hasn't told yet is no problem.
  const hasModel = engine.models?.models.some(({ kind }) => kind === "present") ?? true;
  const problem = engine.isAvailable === false ? "no engine" : hasModel ? null : "no model";
  return {
    provider,
    isRemote: false,
    model,
    label: active?.label ?? null,
    contextLimit: active
      ? readOverride(settings.llamaContextOverrides[active.id]) || active.defaultContext
      : 0,
    problem,
  };
}

function readOverride(tokens: number | undefined): number {
  return tokens !== undefined && Number.isFinite(tokens) && tokens > 0 ? Math.floor(tokens) : 0;
}

/** A model that can be chosen now. */
export interface ModelPickerOption {
  kind: "local" | "remote";
  provider: string;
  modelId: string;
  label: string;
  groupLabel: string;
  /** Whether it is the chosen one. */
  active: boolean;
}

/** What the services have said that they have, by their ids. Nothing of one that can't be reached. */
export type OfferedModels = Readonly<Record<string, readonly ProviderModelInfo[]>>;

/** Whether a model is among them. Some are listed with their date alone: "claude-haiku-4-5-20251001". */
export function isOffered(id: string, offered: readonly ProviderModelInfo[]): boolean {
  const name = id.trim();
  return offered.some((model) => model.id === name || model.id.replace(/-\d{8}$/, "") === name);
}

/**
 * Every model that can answer: the installed ones, then those of providers that have a key. The names
 * known here stand there as long as the service has them all, or can't be asked; else its own list does.
 */
export function buildPickerOptions(
  settings: AppSettings,
  localModels: LlamaModelsState | null,
  offeredModels: OfferedModels = {},
): ModelPickerOption[] {
  const { defaultProvider, defaultModel, providers } = settings.ai;
  const activeModel = defaultModel || providers[defaultProvider]?.defaultModel;
  const installed = localModels?.models.filter(({ kind }) => kind === "present") ?? [];
  const local = installed.map(
    ({ id }): ModelPickerOption => ({
      kind: "local",
      provider: "llama",
      modelId: id,
      label: findLocalModel(id, localModels)?.label ?? id,
      groupLabel: "On your machine",
      active: defaultProvider === "llama" && id === localModels?.active,
    }),
  );
  const remote = REMOTE_PROVIDER_IDS.flatMap((provider) => {
    const entry = providers[provider];
    if (!entry || entry.credentials.length === 0) return [];
    const { name, models } = describeProvider(provider);
    const { defaultModel: id = "" } = entry;
    const own = id.trim() ? [models.find((model) => model.id === id) ?? { id, label: id }] : [];
    const known = [...own, ...models];
    // By their ids, as Mistral has one label for several.
    const offered = (offeredModels[provider] ?? []).map(({ id }) => ({ id, label: id }));
    const hasAll = models.length > 0 && known.every(({ id }) => isOffered(id, offered));
    const others = offered.length === 0 || hasAll ? models : offered;
    return [...own, ...others.filter((model) => !isOffered(id, [model]))].map(
      ({ id: modelId, label }): ModelPickerOption => ({
        kind: "remote",
        provider,
        modelId,
        label,
        groupLabel: name,
        active: defaultProvider === provider && activeModel === modelId,
      }),
    );
  });
  return [...local, ...remote];
}

/** The first remote provider that has a key, if there is one. */
export function findProviderWithKey({ ai }: AppSettings): RemoteProviderId | undefined {
  return REMOTE_PROVIDER_IDS.find((id) => ai.providers[id]?.credentials.length);
}

/** Lets a provider answer, with its usual model while the person has set none. */
export function withProvider(settings: AppSettings, id: RemoteProviderId | "llama"): AppSettings {
  const { ai } = settings;
  if (id !== "llama" && !ai.defaultModel?.trim() && !ai.providers[id]?.defaultModel?.trim()) {
    const { models, usualModel } = describeProvider(id);
    if (models.length > 0) return withRemoteModel(settings, id, usualModel); // else the endpoint decides
  }
  return { ...settings, ai: { ...ai, defaultProvider: id } };
}

export function withLocalModel(settings: AppSettings, id: string): AppSettings {
  return { ...withProvider(settings, "llama"), llamaActiveModel: id };
}

export function withRemoteModel(
  settings: AppSettings,
  provider: string,
  defaultModel: string,
): AppSettings {
  const { ai } = settings;
  const entry = ai.providers[provider] ?? { enabled: true, credentials: [] };
  const providers = { ...ai.providers, [provider]: { ...entry, defaultModel } };
  return { ...settings, ai: { ...ai, defaultProvider: provider, providers } };
}

function findLocalModel(id: string | null | undefined, state: LlamaModelsState | null) {
  if (!id) return null;
  if (!isCustomLlamaModelId(id)) return LLAMA_MODELS.find((model) => model.id === id) ?? null;
  const custom = state?.customModels.find((model) => model.id === id);
  return custom ? { ...custom, label: `${custom.displayName} · ${custom.quantLabel}` } : null;
}
