import type { LlamaServerEvent, LlamaServerState } from "../../shared/llama";
import { SerialQueue } from "../../shared/serial-queue";

export const IDLE_STOP_MS = 600_000;
const READY_TIMEOUT_MS = 60_000;
const READY_POLL_MS = 500;
const KILL_AFTER_MS = 3000;
const KEPT_ERROR_LINES = 12;
/**
 * What the server only mentions or warns of. Its log has the time and a letter before each line, but for
 * what comes before the log.
 */
const MINOR_LINE_RE = /^([\d.]+ [IW]|warning:) /;
const DAMAGE_RE = /invalid magic|gguf_\w+: failed to read|corrupted or incomplete/i;
const MODEL_DAMAGED = "The model file is damaged. Install it again in Settings → AI.";

/** A way of starting the server, from one that leans on the GPU to the CPU alone. */
export type LaunchProfile = "max-offload" | "auto-fit" | "cpu-fallback";

/** What a start needs to know, found out before the first attempt. */
export interface StartPlan {
  program: { path: string; libraryFolder: string | null };
  modelPath: string;
  /** In tokens. */
  contextSize: number;
  /** In the order of trying. */
  profiles: readonly LaunchProfile[];
}

/** A running server program. */
export interface ServerProcess {
  pid: number | undefined;
  kill(signal: NodeJS.Signals): void;
  /** Never fails. */
  ended: Promise<ProcessEnd>;
}

type ProcessEnd =
  | { kind: "exited"; exitCode: number | null; signal: NodeJS.Signals | null }
  | { kind: "not-started"; message: string };

/** All that the server's keeper needs of the machine. */
export interface ServerMachine {
  /** Fails with what the person can do about it. */
  planStart(modelId: string): Promise<StartPlan>;
  pickFreePort(): Promise<number>;
  launch(
    plan: StartPlan,
    options: { profile: LaunchProfile; port: number },
    hear: { output: (line: string) => void; errors: (line: string) => void },
  ): ServerProcess;
  isHealthy(baseUrl: string): Promise<boolean>;
  /** Whether the server is in the middle of an answer. */
  isAnswering(baseUrl: string): Promise<boolean>;
  tell(event: LlamaServerEvent): void;
}

interface RunningServer {
  child: ServerProcess;
  modelId: string;
  profile: LaunchProfile;
  baseUrl: string;
}

/**
 * Keeps the one server for chat models: starts it when it is asked for, with another way when one
 * fails, and stops it when nobody asks any more. There is never more than one.
 */
export class ModelServer {
  #machine: ServerMachine;
  #state: LlamaServerState = { kind: "stopped" };
  #running: RunningServer | null = null;
  /** The model of the start that is under way, between its attempts too. */
  #startingModelId: string | null = null;
  /** How often others have stopped the server: a start that was under way then is over. */
  #stopCount = 0;
  /** Resolves when the server that was stopped last has gone, and its memory is free. */
  #lastStop: Promise<void> = Promise.resolve();
  #idleTimer: NodeJS.Timeout | undefined;
  #calls = new SerialQueue();

  constructor(machine: ServerMachine) {
    this.#machine = machine;
  }

  get state(): LlamaServerState {
    return this.#state;
  }

  get launchProfile(): LaunchProfile | null {
    return this.#running?.profile ?? null;
  }

  /**
   * Starts a server for the model that `chooseModel` names. Calls wait for each other, so each
   * finds what the one before has started.
   */
  ensureRunning(chooseModel: () => Promise<string>): Promise<{ baseUrl: string; modelId: string }> {
    return this.#calls.run(async () => {
      this.#resetIdleTimer();
      const modelId = await chooseModel();
      if (this.#state.kind === "ready" && this.#state.modelId === modelId) {
        return { baseUrl: this.#state.baseUrl, modelId };
      }
      return { baseUrl: await this.#startServer(modelId), modelId };
    });
  }

  /** Stops the server, and ends a start that is under way. */
  stopServer(): Promise<void> {
    this.#stopCount++;
    return this.#stopProcess();
  }

  /** Stops the server if it has this model, whose file is about to go. */
  async releaseModel(modelId: string): Promise<void> {
    if (this.#modelId === modelId) await this.stopServer();
    await this.#lastStop; // which may have been its own, for the start of another
  }

  /** Stops the server if it has any other model, or crashed with one. */
  async keepOnlyModel(modelId: string): Promise<void> {
    const isAtRest = this.#state.kind === "stopped" && this.#modelId === null;
    if (!isAtRest && this.#modelId !== modelId) await this.stopServer();
  }

  async #startServer(modelId: string): Promise<string> {
    const stopCount = this.#stopCount;
    const assertWanted = () => {
      if (this.#stopCount === stopCount) return;
      throw new Error("Offline AI was stopped while it started.");
    };
    this.#startingModelId = modelId;
    try {
      if (this.#state.kind !== "stopped") await this.#stopProcess();
      const plan = await this.#machine.planStart(modelId);
      return await this.#tryProfiles(modelId, plan, assertWanted);
    } finally {
      this.#startingModelId = null;
    }
  }

  async #tryProfiles(modelId: string, plan: StartPlan, assertWanted: () => void): Promise<string> {
    let failure = "";
    for (const [i, profile] of plan.profiles.entries()) {
      try {
        return await this.#launchServerAttempt(modelId, plan, profile, assertWanted);
      } catch (error) {
        assertWanted();
        failure = error instanceof Error ? error.message : String(error);
      }
      if (failure === MODEL_DAMAGED) break; // no other way helps
      const next = plan.profiles[i + 1];
      if (next) {
        const line = `llama-server ${profile} launch failed; retrying with ${next} mode. ${failure}`;
        this.#machine.tell({ kind: "log", line });
      }
      if (next || this.#running) await this.#stopProcess();
      assertWanted();
    }
    const message =
      failure === MODEL_DAMAGED
        ? failure
        : `Local AI could not start after GPU-preferred fallback attempts: ${failure}`;
    this.#setServerState({ kind: "crashed", modelId, exitCode: null, message });
    throw new Error(message);
  }

  /** Returns the server's address once it answers. */
  async #launchServerAttempt(
    modelId: string,
    plan: StartPlan,
    profile: LaunchProfile,
    assertWanted: () => void,
  ): Promise<string> {
    await this.#lastStop;
    const port = await this.#machine.pickFreePort();
    assertWanted();
    this.#setServerState({ kind: "starting", modelId });

    const errorLines: string[] = [];
    const log = (line: string) => this.#machine.tell({ kind: "log", line });
    const child = this.#machine.launch(
      plan,
      { profile, port },
      {
        output: log,
        errors(line) {
          log(line);
          if (MINOR_LINE_RE.test(line)) return;
          errorLines.push(line);
          if (errorLines.length > KEPT_ERROR_LINES) errorLines.shift();
        },
      },
    );
    const baseUrl = `http://127.0.0.1:${port}`;
    const running: RunningServer = { child, modelId, profile, baseUrl };
    this.#running = running;
    const failed = child.ended.then((end) => {
      const said = errorLines.join(" | ");
      const message = DAMAGE_RE.test(said)
        ? MODEL_DAMAGED
        : [describeEnd(end), said].filter(Boolean).join(": ");
      this.#noteEnd(running, end.kind === "exited" ? end.exitCode : null, message);
      throw new Error(message);
    });
    failed.catch(() => {}); // it may end at any time, and then nobody waits here

    await Promise.race([this.#waitForServerReady(running), failed]);
    assertWanted();
    if (this.#running !== running) await failed; // it has answered and died at the same moment
    this.#setServerState({ kind: "ready", modelId, baseUrl, pid: child.pid ?? -1 });
    this.#resetIdleTimer();
    return baseUrl;
  }

  async #waitForServerReady(running: RunningServer): Promise<void> {
    const giveUpAt = Date.now() + READY_TIMEOUT_MS;
    while (Date.now() < giveUpAt) {
      if (this.#running !== running) return; // its end has been told
      if (await this.#machine.isHealthy(running.baseUrl)) return;
      await sleep(READY_POLL_MS);
    }
    throw new Error(`llama-server did not become ready within ${READY_TIMEOUT_MS} ms`);
  }

  /** What an earlier server's process does concerns nobody any more. */
  #noteEnd(running: RunningServer, exitCode: number | null, message: string): void {
    if (this.#running !== running) return;
    this.#running = null;
    this.#setServerState({ kind: "crashed", modelId: running.modelId, exitCode, message });
  }

  /** The model that the server has, or is being started for. */
  get #modelId(): string | null {
    return this.#startingModelId ?? this.#running?.modelId ?? null;
  }

  async #stopProcess(): Promise<void> {
    clearTimeout(this.#idleTimer);
    this.#idleTimer = undefined;
    const running = this.#running;
    this.#running = null;
    this.#setServerState({ kind: "stopped" });
    if (running) this.#lastStop = endProcess(running.child);
    await this.#lastStop;
  }

  #resetIdleTimer(): void {
    clearTimeout(this.#idleTimer);
    const timer = setTimeout(async () => {
      const running = this.#running;
      if (this.#state.kind !== "ready" || !running) return;
      const isAnswering = await this.#machine.isAnswering(running.baseUrl);
      if (this.#idleTimer !== timer) return; // somebody has come meanwhile
      if (isAnswering) this.#resetIdleTimer();
      else await this.#stopProcess();
    }, IDLE_STOP_MS);
    this.#idleTimer = timer;
  }

  #setServerState(state: LlamaServerState): void {
    this.#state = state;
    this.#machine.tell({ kind: "state", state });
  }
}

function describeEnd(end: ProcessEnd): string {
  if (end.kind === "not-started") return `llama-server failed to start: ${end.message}`;
  if (end.signal) return `llama-server killed by ${end.signal}`;
  return `llama-server exited with code ${end.exitCode}`;
}

/** Resolves when the process has ended, or was killed because it took too long. */
async function endProcess(child: ServerProcess): Promise<void> {
  child.kill("SIGTERM");
  await Promise.race([child.ended, sleep(KILL_AFTER_MS)]);
  child.kill("SIGKILL"); // which does nothing when it has ended
}

function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
