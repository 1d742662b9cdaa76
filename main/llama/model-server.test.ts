/*
 * Drives `ModelServer` on a pretended machine, where a server is an object with timers and no
 * process is started. The clock is fake: a test begins a call, moves the clock, and only then
 * awaits the outcome, since awaiting first would wait for a timer that can't fire. `machine.live`
 * sets the fate of each server launched, and afterwards the tests compare the answers, the state,
 * the events and the launches. The last test makes random runs and checks just what must hold in
 * all of them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { LlamaServerEvent } from "../../shared/llama";
import { makeRandom } from "../../test/harness/random";
import {
  IDLE_STOP_MS,
  type LaunchProfile,
  ModelServer,
  type ServerMachine,
  type ServerProcess,
  type StartPlan,
} from "./model-server";

/** What a server process does in its life, in milliseconds since its start. */
interface Life {
  /**
   * Left out, the server lives but never becomes healthy.
   */
  readyAt?: number;
  diesAt?: number;
  /** Says this before it dies. */
  complaint?: string[];
  /**
   * Then only SIGKILL ends it from outside.
   */
  ignoresSigterm?: boolean;
  cannotStart?: boolean;
}

type FakeProcess = ServerProcess & { modelId: string; profile: LaunchProfile; isReady: boolean };

/** A machine on which servers live as the test wants, and on which files come and go. */
class FakeMachine implements ServerMachine {
  readonly events: LlamaServerEvent[] = [];
  /**
   * By base URL, from the launch until the process has ended.
   */
  readonly living = new Map<string, FakeProcess>();
  readonly launches: string[] = [];
  readonly deleted = new Set<string>();
  /**
   * Remembers even a short overlap of two servers, which a look at `living` at the end would miss.
   */
  mostAtOnce = 0;
  isBusy = false;
  /**
   * Asked anew at each launch, so the fate may depend on the profile.
   */
  live: (profile: LaunchProfile, modelId: string) => Life = () => ({ readyAt: 1200 });
  #lastPort = 0;

  /**
   * The model's id serves as its path too, so `launch` can tell which model it was given.
   */
  async planStart(modelId: string): Promise<StartPlan> {
    if (this.deleted.has(modelId)) throw new Error(`model not installed: ${modelId}`);
    const program = { path: "llama-server", libraryFolder: null };
    const profiles: LaunchProfile[] = ["auto-fit", "cpu-fallback"];
    return { program, modelPath: modelId, contextSize: 1024, profiles };
  }

  /**
   * Ports count up from 1 and are never used twice, so the addresses expected below are known
   * beforehand and a late end can't remove another server.
   */
  pickFreePort = async () => ++this.#lastPort;
  isAnswering = async () => this.isBusy;
  tell = (event: LlamaServerEvent) => void this.events.push(event);

  async isHealthy(baseUrl: string): Promise<boolean> {
    return this.living.get(baseUrl)?.isReady === true;
  }

  launch: ServerMachine["launch"] = ({ modelPath }, { profile, port }, hear) => {
    const baseUrl = `http://127.0.0.1:${port}`;
    const life = this.live(profile, modelPath);
    this.launches.push(`${modelPath} ${profile}`);
    // The type is taken from what `ended` resolves to. The promise calls its function at once, so
    // `end` is set before anything below can use it.
    let end: ServerProcess["ended"] extends Promise<infer End> ? (end: End) => void : never;
    const ended = new Promise<Awaited<ServerProcess["ended"]>>((resolve) => {
      end = (how) => {
        // Removed before the promise resolves, so whoever waited for the end finds it gone. A
        // second end, as when `diesAt` comes after a kill, changes nothing.
        this.living.delete(baseUrl);
        resolve(how);
      };
    });
    const exit = (exitCode: number | null, signal: NodeJS.Signals | null = null) =>
      end({ kind: "exited", exitCode, signal });
    const child: FakeProcess = {
      pid: port,
      modelId: modelPath,
      profile,
      isReady: false,
      ended,
      kill(signal) {
        if (signal === "SIGKILL") exit(null, signal);
        else if (!life.ignoresSigterm) setTimeout(() => exit(0), 50);
      },
    };
    this.living.set(baseUrl, child);
    this.mostAtOnce = Math.max(this.mostAtOnce, this.living.size);
    // Put off to a microtask, so that the caller has the process in hand before it ends.
    if (life.cannotStart) queueMicrotask(() => end({ kind: "not-started", message: "ENOENT" }));
    if (life.readyAt !== undefined) {
      setTimeout(() => {
        child.isReady = true;
      }, life.readyAt);
    }
    if (life.diesAt !== undefined) {
      setTimeout(() => {
        for (const line of life.complaint ?? []) hear.errors(line);
        exit(1);
      }, life.diesAt);
    }
    return child;
  };

  states = () =>
    this.events.flatMap((event) => (event.kind === "state" ? event.state.kind : [])).join(" ");
  logs = () => this.events.flatMap((event) => (event.kind === "log" ? event.line : []));
}

let machine: FakeMachine;
let server: ModelServer;
const ask = (modelId: string) => server.ensureRunning(async () => modelId);
/** An outcome that nobody waits for while the clock moves on. */
const outcome = <Value>(asked: Promise<Value>) => asked.catch((error: Error) => error.message);

beforeEach(() => {
  vi.useFakeTimers();
  machine = new FakeMachine();
  server = new ModelServer(machine);
});
afterEach(() => vi.useRealTimers());

test("two calls at the same moment start one server, and another model takes its place", async () => {
  const calls = [outcome(ask("ruth")), outcome(ask("ruth"))];
  await vi.advanceTimersByTimeAsync(2000);
  const ready = { baseUrl: "http://127.0.0.1:1", modelId: "ruth" };
  expect(await Promise.all(calls)).toEqual([ready, ready]);
  expect(server.state).toEqual({ kind: "ready", ...ready, pid: 1 });

  const next = outcome(ask("naomi"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(await next).toEqual({ baseUrl: "http://127.0.0.1:2", modelId: "naomi" });
  expect(machine.launches).toEqual(["ruth auto-fit", "naomi auto-fit"]);
  expect(machine.states()).toBe("starting ready stopped starting ready");
  expect(machine.mostAtOnce).toBe(1);
});

test("where one way of starting fails, the next is tried, and the windows hear why", async () => {
  machine.live = (profile) =>
    profile === "auto-fit" ? { diesAt: 100, complaint: ["no memory"] } : { readyAt: 100 };
  const call = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(await call).toMatchObject({ modelId: "ruth" });
  expect(server.launchProfile).toBe("cpu-fallback");
  // The failed way passes through `crashed` and `stopped` before the next begins, though the
  // caller only sees the success.
  expect(machine.states()).toBe("starting crashed stopped starting ready");
  expect(machine.logs()).toEqual([
    "no memory",
    "llama-server auto-fit launch failed; retrying with cpu-fallback mode. llama-server exited with code 1: no memory",
  ]);
});

test.each<[string, Life, string]>([
  ["dies", { diesAt: 10 }, "llama-server exited with code 1"],
  ["can't be started", { cannotStart: true }, "llama-server failed to start: ENOENT"],
  ["never answers", {}, "llama-server did not become ready within 60000 ms"],
  [
    "never answers nor ends",
    { ignoresSigterm: true },
    "llama-server did not become ready within 60000 ms",
  ],
])("a server that %s leaves nothing behind but the reason", async (_what, life, reason) => {
  machine.live = () => life;
  const call = outcome(ask("ruth"));
  // Enough for the slowest row: two ways of 60 s each, and 3 s each until SIGKILL, make 126 s.
  await vi.advanceTimersByTimeAsync(130_000);
  const message = `Local AI could not start after GPU-preferred fallback attempts: ${reason}`;
  expect(await call).toBe(message);
  // `exitCode` is null even where the process ended with 1, since this state tells of the whole
  // start.
  expect(server.state).toEqual({ kind: "crashed", modelId: "ruth", exitCode: null, message });
  expect(machine.living.size).toBe(0);
});

test.each([
  [
    "another file's words",
    "gguf_init_from_reader: invalid magic characters: 'Thes', expected 'GGUF'",
  ],
  ["nothing in it", "gguf_init_from_reader: failed to read magic"],
  ["only its beginning", "gguf_init_from_reader: failed to read key-value pairs"],
  [
    "no end",
    "tensor 'output' data is not within the file bounds, model is corrupted or incomplete",
  ],
])("a model with %s is called damaged, and tried once", async (_what, line) => {
  const lines = ["0.00.012.345 I build: 1", `0.00.020.000 E ${line}`];
  machine.live = () => ({ diesAt: 10, complaint: lines });
  const call = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(1000);
  expect(await call).toBe("The model file is damaged. Install it again in Settings → AI.");
  // Another way of starting can't mend a file, so `cpu-fallback` isn't tried.
  expect(machine.launches).toHaveLength(1);
});

test("of the server's log only its complaints are told", async () => {
  const noGpu = "warning: no usable GPU found, --gpu-layers option will be ignored";
  const log = ["0.00.012.345 I build: 1", "0.00.013.000 W no GPU", "0.00.020.000 E no memory"];
  const lines = [noGpu, ...log];
  machine.live = () => ({ diesAt: 10, complaint: lines });
  const call = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(await call).toMatch(/exited with code 1: 0\.00\.020\.000 E no memory$/);
});

test("a program that can't be started holds nobody up", async () => {
  machine.live = () => ({ cannotStart: true });
  const call = outcome(ask("ruth"));
  // Both ways must fail without any waiting: had either slept longer than 1 ms, the call would
  // stay open on the halted clock.
  await vi.advanceTimersByTimeAsync(1);
  expect(await call).toContain("failed to start");
});

test.each([
  ["a stop", () => server.stopServer()],
  ["the deletion of its model", () => server.releaseModel("ruth")],
  ["the choice of another model", () => server.keepOnlyModel("naomi")],
])("%s ends the whole start", async (_what, stop) => {
  machine.live = () => ({});
  const call = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(1000);
  const stopping = stop();
  await vi.advanceTimersByTimeAsync(1000);
  await stopping;
  expect(await call).toBe("Offline AI was stopped while it started.");
  // Time enough for a second way to show itself, had the stop ended only the first.
  await vi.advanceTimersByTimeAsync(130_000);
  expect(machine.launches).toHaveLength(1);
  expect(server.state).toEqual({ kind: "stopped" });
});

test("a server that ignores the signal is killed after 3 s, and the next one waits for it", async () => {
  machine.live = () => ({ readyAt: 0, ignoresSigterm: true });
  const first = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(600);
  await first;
  const stopping = server.stopServer();
  const next = outcome(ask("ruth"));
  // At 2.9 s after the stop the old server still lives, so the next may not be launched; by 3.9 s
  // it has been killed and the new one is ready.
  await vi.advanceTimersByTimeAsync(2900);
  expect(machine.launches).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1000);
  await stopping;
  expect(await next).toMatchObject({ modelId: "ruth" });
  expect(machine.mostAtOnce).toBe(1);
});

test("an idle server is stopped after ten minutes, but not in the middle of an answer", async () => {
  const call = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(2000);
  await call;
  machine.isBusy = true;
  await vi.advanceTimersByTimeAsync(IDLE_STOP_MS);
  expect(server.state.kind).toBe("ready");
  machine.isBusy = false;
  await vi.advanceTimersByTimeAsync(IDLE_STOP_MS - 5000);
  await ask("ruth"); // which begins the ten minutes anew
  await vi.advanceTimersByTimeAsync(IDLE_STOP_MS - 5000);
  expect(server.state.kind).toBe("ready");
  // Since the last call 5 s are missing to ten minutes, so this goes 5 s beyond them.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(server.state.kind).toBe("stopped");
  expect(machine.living.size).toBe(0);
});

test("a server that dies later is reported, and the next call starts another", async () => {
  machine.live = () => ({ readyAt: 0, diesAt: 5000, complaint: ["out of memory"] });
  const call = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(6000);
  await call;
  const message = "llama-server exited with code 1: out of memory";
  // Unlike after a failed start, the state holds the exit code here.
  expect(server.state).toEqual({ kind: "crashed", modelId: "ruth", exitCode: 1, message });
  const next = outcome(ask("ruth"));
  await vi.advanceTimersByTimeAsync(600);
  expect(await next).toMatchObject({ modelId: "ruth" });
});

test("whatever happens in whatever order, there is one server and the state tells the truth", async () => {
  for (let seed = 0; seed < 1000; seed++) {
    const faults = await liveAtRandom(seed);
    // The seed is in the message, so that a failing run can be repeated alone.
    expect(faults, `seed ${seed}: ${machine.launches.join(", ")}`).toEqual([]);
  }
});

/** Returns what is wrong when everything has come to rest. */
async function liveAtRandom(seed: number): Promise<string[]> {
  const random = makeRandom(seed);
  const chance = (share: number) => random() < share;
  machine = new FakeMachine();
  server = new ModelServer(machine);
  // Drawn at each launch: about three in ten servers never get ready, and a death may come before
  // readiness.
  machine.live = () => ({
    ...(chance(0.7) && { readyAt: random() * 3000 }),
    ...(chance(0.3) && { diesAt: random() * 20_000 }),
    ignoresSigterm: chance(0.2),
    cannotStart: chance(0.1),
  });
  const open = new Set<Promise<unknown>>();
  const follow = (step: Promise<unknown>) => {
    // A refusal is an answer too, so it is caught first; what stays in `open` is a call that never
    // settled.
    const done: Promise<unknown> = step.catch(() => {}).then(() => open.delete(done));
    open.add(done);
  };
  for (let step = 0; step < 25; step++) {
    const modelId = chance(0.5) ? "ruth" : "naomi";
    const roll = random();
    if (roll < 0.6) follow(ask(modelId));
    else if (roll < 0.75) follow(server.stopServer());
    else if (roll < 0.9) follow(server.keepOnlyModel(modelId));
    else {
      // Marked as deleted before the release, so a start planned after it fails in `planStart`.
      machine.deleted.add(modelId);
      follow(server.releaseModel(modelId));
    }
    machine.isBusy = chance(0.3);
    // About one step in twenty skips the idle period so that the idle stop takes part; the others,
    // under 2 s, can fall into the middle of a start.
    await vi.advanceTimersByTimeAsync(chance(0.05) ? IDLE_STOP_MS : random() * 2000);
    if (chance(0.3)) machine.deleted.clear();
  }
  for (let i = 0; open.size > 0 && i < 100; i++) await vi.advanceTimersByTimeAsync(60_000);
  // A server's own death comes less than 20 s after its launch, so 30 s let those still due
  // happen.
  await vi.advanceTimersByTimeAsync(30_000);

  const faults: string[] = [];
  if (open.size > 0) faults.push(`${open.size} callers without an answer`);
  if (machine.mostAtOnce > 1) faults.push(`${machine.mostAtOnce} servers at once`);
  const [alive] = machine.living.values();
  const { state } = server;
  const served = state.kind === "ready" ? state.modelId : null;
  // Both sides are null when no server lives and the state isn't `ready`; a server still alive
  // under any other state is a fault.
  if (served !== (alive?.modelId ?? null)) {
    faults.push(`the state is ${state.kind} for ${served}, there is ${alive?.modelId}`);
  }
  // Timers left over would fire during the next seed's run.
  vi.clearAllTimers();
  return faults;
}
