import { setTimeout as sleep } from "node:timers/promises";
import { closeMainWindow } from "./main-window";
import { askPagesToFinish, reportAllWindowsClosed } from "./windows";

/** How long the program waits for unfinished writes before it ends all the same. */
const LAST_WRITES_TIMEOUT_MS = 5000;
const DISK_TIMEOUT_MS = 1000;

const quitHooks: (() => void)[] = [];
const queues = new Map<string, () => Promise<unknown>>();
/** The queues that the program's end waits for. */
let unfinished = new Set<string>();
let isQuitting = false;

/** Runs `hook` once when the program is about to end, in the order of registration. */
export function onQuit(hook: () => void): void {
  quitHooks.push(hook);
}

/**
 * Names writes that must reach the disk before the program ends. `settled` resolves when none is
 * waiting or running.
 */
export function finishBeforeQuit(name: string, settled: () => Promise<unknown>): void {
  queues.set(name, settled);
}

/** Ends the program: the pages send what they hold, the window closes, the last writes end. */
export async function quit(): Promise<void> {
  if (isQuitting) return;
  isQuitting = true;
  for (const step of [askPagesToFinish, closeMainWindow, reportAllWindowsClosed, prepareToQuit]) {
    await step().catch((error) => console.error("[quit] a step failed", error));
  }
  if (await isHeldByDisk()) process.once("exit", () => process.kill(process.pid, "SIGKILL"));
  process.exit();
}

/** Whether the program is on its way out, and takes nothing new. */
export function isProgramQuitting(): boolean {
  return isQuitting;
}

/**
 * Begins one of many reads, unless the program is on its way out: a cloud's folder takes seconds for each,
 * and its end would wait for all of them.
 */
export async function readWhileRunning<Result>(read: () => Promise<Result>): Promise<Result> {
  if (isQuitting) throw new Error("Quillmarsh is closing.");
  return read();
}

/** Whether a disk doesn't answer. Node.js would wait for it at its end, for minutes or for ever. */
async function isHeldByDisk(): Promise<boolean> {
  const giveUpAt = Date.now() + DISK_TIMEOUT_MS;
  const isAwaited = () => process.getActiveResourcesInfo().some((name) => name.startsWith("FSReq"));
  // Node.js 26 doesn't name files that are read whole. Notes are, but they have turns.
  while (unfinished.has("notes") || isAwaited()) {
    if (Date.now() >= giveUpAt) return true;
    await sleep(20);
  }
  return false;
}

/** Tells everyone that the program ends, and waits for the last writes, 5 s at the most. */
async function prepareToQuit(): Promise<void> {
  for (const hook of quitHooks.splice(0)) {
    try {
      hook();
    } catch (error) {
      console.error("[quit] a hook failed", error);
    }
  }
  unfinished = new Set(queues.keys());
  const allSettled = Promise.all(
    Array.from(queues, ([name, settled]) =>
      settled()
        .catch(() => {}) // whoever asked for the write has been told
        .then(() => unfinished.delete(name)),
    ),
  );
  const timeout = new Promise<void>((resolve) => {
    setTimeout(resolve, LAST_WRITES_TIMEOUT_MS).unref();
  });
  await Promise.race([allSettled, timeout]);
  if (unfinished.size > 0) console.warn(`[quit] gave up on: ${Array.from(unfinished).join(", ")}`);
}
