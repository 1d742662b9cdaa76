/*
 * Answers the questions that come before a start of llama-server: which program, in which ways,
 * with how much context, which arguments, what environment and which port. The server isn't
 * launched here and no state is kept, so the order of the calls is up to the caller.
 */
import { createServer } from "node:net";
import type { AppSettings } from "../../shared/settings";
import type { EngineStatus } from "../../shared/transcription";
import { type EngineProgram, findEngineProgram, withLibraries } from "../local-models/programs";
import type { LaunchProfile } from "./model-server";
import type { ResolvedLlamaModel } from "./models";

const MIN_CONTEXT_TOKENS = 1024;

/**
 * These are split at single spaces, so no argument may hold a space, and two in a row would make
 * an empty argument.
 */
const PROFILE_ARGS: Record<LaunchProfile, string> = {
  "max-offload": "--gpu-layers all --kv-offload --op-offload --fit on --flash-attn auto",
  "auto-fit": "--gpu-layers auto --kv-offload --op-offload --fit on --flash-attn auto",
  "cpu-fallback":
    "--device none --gpu-layers 0 --no-kv-offload --no-op-offload --fit off --flash-attn off",
};

/** Where the server's program lies, or `null`. */
export function resolveLlamaBinary(): Promise<EngineProgram | null> {
  return findEngineProgram("llama");
}

export async function getLlamaEngineStatus(): Promise<EngineStatus> {
  const program = await resolveLlamaBinary();
  return program
    ? { available: true, binaryPath: program.path }
    : { available: false, reason: reasonForNoEngine(process.platform) };
}

function reasonForNoEngine(platform: NodeJS.Platform): string {
  // Linux is asked about first, so `QUILLMARSH_DEV` changes the reason only on other systems.
  if (platform === "linux") {
    return "Offline AI is not yet bundled for Linux. Store a provider's key, or build the engine once with “npm run engines”.";
  }
  if (process.env.QUILLMARSH_DEV) {
    return "There is no llama-server yet. Build it with npm run engines, or install llama.cpp.";
  }
  return "Offline AI engine could not be located in this build. Store a provider's key, or build the engine once with “npm run engines”.";
}

/** The ways of starting to try, in their order. */
export function launchProfilesForMode(mode: AppSettings["aiLocalResourceMode"]): LaunchProfile[] {
  const usual: LaunchProfile[] = ["auto-fit", "cpu-fallback"];
  return mode === "max-offload" ? ["max-offload", ...usual] : usual;
}

/** In tokens: what the person has set, within what the model can do. */
export function resolveLlamaContextSize(
  { id, defaultContext, nativeContextMax }: ResolvedLlamaModel,
  overrides: Record<string, number>,
): number {
  const wanted = overrides[id];
  // `undefined`, for a model without an override, isn't finite either.
  if (!Number.isFinite(wanted)) return defaultContext;
  // With a maximum of 32768, 100 becomes 1024, 5000.7 becomes 5000 and 100000 becomes 32768. The
  // lower bound is applied last, so it wins over a smaller maximum.
  return Math.max(MIN_CONTEXT_TOKENS, Math.min(Math.floor(wanted as number), nativeContextMax));
}

interface ServerOptions {
  modelPath: string;
  port: number;
  contextSize: number;
  profile: LaunchProfile;
}

export function buildLlamaServerArgs(options: ServerOptions): string[] {
  const { modelPath, port, contextSize, profile } = options;
  return [
    ...["-m", modelPath, "--host", "127.0.0.1", "--port", String(port), "-c", String(contextSize)],
    ...PROFILE_ARGS[profile].split(" "),
    ...["--no-webui", "--jinja"],
  ];
}

/**
 * `env` is spread last, so a value that the environment already has for the CORS setting wins over
 * `localhost`.
 */
export function buildLlamaEnv(libraryFolder: string | null): NodeJS.ProcessEnv {
  const env = libraryFolder === null ? process.env : withLibraries(libraryFolder, process);
  // Otherwise every web page that the person visits may ask the model, and read its answers.
  return { LLAMA_ARG_CORS_ORIGINS: "localhost", ...env };
}

/** A port on this machine that nobody listens on just now. */
export function pickFreePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const listener = createServer().once("error", reject);
    // Port 0 lets the system choose.
    listener.listen(0, "127.0.0.1", () => {
      // This must be read before closing, as a closed listener has no address. The promise is
      // settled only after the close, when the port is given back.
      const address = listener.address();
      listener.close(() => {
        if (typeof address === "object" && address) resolve(address.port);
        else reject(new Error("could not pick free port"));
      });
    });
  });
}
