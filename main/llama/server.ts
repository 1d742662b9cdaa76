import { join } from "node:path";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import type { LlamaServerState } from "../../shared/llama";
import { broadcast } from "../frame/windows";
import { endOf, startProcess } from "../local-models/processes";
import { readSettingsFromDisk } from "../settings/store";
import {
  buildLlamaEnv,
  buildLlamaServerArgs,
  getLlamaEngineStatus,
  launchProfilesForMode,
  pickFreePort,
  resolveLlamaBinary,
  resolveLlamaContextSize,
} from "./launching";
import { recordServer } from "./left-server";
import {
  type LaunchProfile,
  ModelServer,
  type ServerMachine,
  type ServerProcess,
  type StartPlan,
} from "./model-server";
import { getModelsState, llamaModelsDir, resolveModelInfoOrThrow, statModelFile } from "./models";

const HEALTH_TIMEOUT_MS = 2000;
const END_TIMEOUT_MS = 1000;
/** Older servers answer only between two steps of their work, which may take minutes. */
const SLOTS_TIMEOUT_MS = 240_000;

export const server = new ModelServer({
  planStart,
  launch,
  pickFreePort,
  isHealthy: async (baseUrl) => (await ask(`${baseUrl}/health`, HEALTH_TIMEOUT_MS)) !== null,
  isAnswering,
  tell: (event) => broadcast("llama:server-event", event),
});

/**
 * Starts a server for a model, left out for the active one, and says where it is. It speaks the
 * protocol of OpenAI's chat completions.
 */
export function ensureLlamaServerRunning(
  modelId?: string,
): Promise<{ baseUrl: string; modelId: string }> {
  return server.ensureRunning(async () => {
    const chosen = modelId || (await getModelsState()).active;
    if (chosen) return chosen;
    throw new Error("No offline model installed. Open Settings → AI to download one.");
  });
}

/** Frees the server's memory. A start that is under way fails. */
export function stopServer(): Promise<void> {
  return server.stopServer();
}

export function currentServerState(): LlamaServerState {
  return server.state;
}

/**
 * Why a server doesn't answer any more that did a moment ago; `null` when it is still there. An ending
 * process closes its connections first.
 */
export async function explainServerEnd(baseUrl: string): Promise<string | null> {
  const isThere = () => server.state.kind === "ready" && server.state.baseUrl === baseUrl;
  const giveUpAt = Date.now() + END_TIMEOUT_MS;
  while (isThere() && Date.now() < giveUpAt) await sleep(END_TIMEOUT_MS / 20);
  if (isThere()) return null;
  if (server.state.kind !== "crashed")
    return "The model was stopped before its reply was complete.";
  return `The model has ended before its reply was complete (${server.state.message}). Try again, or choose a smaller one in Settings → AI.`;
}

async function planStart(modelId: string): Promise<StartPlan> {
  const engine = await getLlamaEngineStatus();
  if (!engine.available) throw new Error(engine.reason);
  const file = await statModelFile(modelId);
  if (file.kind === "absent") throw new Error(`model not installed: ${modelId}`);
  const program = await resolveLlamaBinary();
  if (!program) throw new Error("llama-server binary could not be located.");
  const model = await resolveModelInfoOrThrow(modelId);
  const settings = await readSettingsFromDisk();
  return {
    program,
    modelPath: join(llamaModelsDir(), model.filename),
    contextSize: resolveLlamaContextSize(model, settings.llamaContextOverrides),
    profiles: launchProfilesForMode(settings.aiLocalResourceMode),
  };
}

function launch(
  { program, modelPath, contextSize }: StartPlan,
  { profile, port }: { profile: LaunchProfile; port: number },
  hear: Parameters<ServerMachine["launch"]>[2],
): ServerProcess {
  const args = buildLlamaServerArgs({ modelPath, port, contextSize, profile });
  const child = startProcess(program.path, args, buildLlamaEnv(program.libraryFolder));
  if (child.pid) {
    const options = args.slice(2); // without the model's path, whose letters `ps` may write otherwise
    recordServer(child.pid, options).catch((error) =>
      console.error("[llama] the server could not be recorded", error),
    );
  }
  // Both are read for as long as it lives: it stands still when nobody takes what it says.
  createInterface({ input: child.stdout }).on("line", (line) => line.trim() && hear.output(line));
  createInterface({ input: child.stderr }).on("line", (line) => {
    if (line.trim()) hear.errors(line.trim());
  });
  const ended = endOf(child).then(
    (exitCode) => ({ kind: "exited" as const, exitCode, signal: child.signalCode }),
    ({ message }: Error) => ({ kind: "not-started" as const, message }),
  );
  return { pid: child.pid, kill: (signal) => void child.kill(signal), ended };
}

/** Whether the server is in the middle of an answer. */
export async function isAnswering(baseUrl: string): Promise<boolean> {
  // There is one slot for each answer that it can write at a time.
  const slots = await ask(`${baseUrl}/slots`, SLOTS_TIMEOUT_MS);
  return /"is_processing"\s*:\s*true/.test(slots ?? "");
}

/** What the server answers, or `null` when it doesn't, or not yet. */
async function ask(url: string, timeoutMs: number): Promise<string | null> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(timeoutMs) });
    const body = await response.text();
    return response.ok ? body : null;
  } catch {
    return null;
  }
}
