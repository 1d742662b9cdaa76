import { setTimeout as sleep } from "node:timers/promises";
import type { CDPSession, Page } from "playwright-core";

/** Does a step, and tells for how many ms it kept the window's thread busy until its picture stood. */
type MeasureStep = (step: () => Promise<unknown>) => Promise<number>;

/** Waits until the window has read the study's notes and has nothing to do. */
export async function measureBusyTime(page: Page): Promise<MeasureStep> {
  const readBusyMs = await countBusyMs(page);
  for (let idleSeconds = 0; idleSeconds < 3; idleSeconds++) {
    const before = await readBusyMs();
    await sleep(1000);
    if ((await readBusyMs()) - before > 50) idleSeconds = -1;
  }
  return async (step) => {
    const before = await readBusyMs();
    await step();
    await page.evaluate(nextPicture);
    return (await readBusyMs()) - before;
  };
}

/** One for each page: the browser takes the time at every call for each of them, and that takes time. */
const clocks = new WeakMap<Page, Promise<CDPSession>>();

/** Returns the way to ask for how many ms the window's thread has been busy in all. */
export async function countBusyMs(page: Page): Promise<() => Promise<number>> {
  const clock = clocks.get(page) ?? startClock(page);
  clocks.set(page, clock);
  const devTools = await clock;
  return async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  };
}

async function startClock(page: Page): Promise<CDPSession> {
  const devTools = await page.context().newCDPSession(page);
  // Counted in the time that the thread really had, as other programs may keep the machine busy.
  await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
  return devTools;
}

/** One task, or a thread's name, in Chromium's record of what it does. */
interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Begin and duration by the clock, in microseconds. */
  ts: number;
  dur?: number;
  /** In microseconds that the thread really had. */
  tdur?: number;
  args?: { name?: string };
}

/** Does a step, and tells for how many ms its longest task kept the window's thread busy. */
export async function measureLongestTask(
  page: Page,
  step: () => Promise<unknown>,
): Promise<number> {
  const durations = await measureTasks(page, step);
  return durations.reduce((longest, duration) => Math.max(longest, duration), 0);
}

/**
 * Does a step, and tells for how many ms each of its tasks kept the window's thread busy. What runs
 * while the window is idle doesn't count: the editor reads on there, and stops for any key.
 */
export async function measureTasks(page: Page, step: () => Promise<unknown>): Promise<number[]> {
  const devTools = await page.context().newCDPSession(page);
  const events: TraceEvent[] = [];
  devTools.on("Tracing.dataCollected", ({ value }) => {
    events.push(...(value as unknown as TraceEvent[]));
  });
  const traceConfig = { includedCategories: ["toplevel", "devtools.timeline"] };
  await devTools.send("Tracing.start", { transferMode: "ReportEvents", traceConfig });
  await step();
  const isComplete = new Promise((resolve) => devTools.once("Tracing.tracingComplete", resolve));
  await devTools.send("Tracing.end");
  await isComplete;

  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  const pageThreads = new Set(
    events.filter(({ args }) => args?.name === "CrRendererMain").map(threadOf),
  );
  const onPage = events.filter((event) => pageThreads.has(threadOf(event)));
  const idleTasks = onPage.filter(({ name }) => name === "FireIdleCallback");
  const overlap = (a: TraceEvent, b: TraceEvent) =>
    a.ts <= b.ts + (b.dur ?? 0) && b.ts <= a.ts + (a.dur ?? 0);
  const isIdle = (event: TraceEvent) => idleTasks.some((task) => overlap(event, task));
  return onPage.filter((event) => !isIdle(event)).map(({ tdur = 0 }) => tdur / 1000);
}

/** What 95 of 100 stay under. */
export function ninetyFifth(durations: number[]): number {
  const sorted = durations.toSorted((a, b) => a - b);
  return sorted[Math.ceil(sorted.length * 0.95) - 1] ?? Number.NaN;
}

/** The one in the middle, which other programs on the machine disturb least. */
export function median(durations: number[]): number {
  return durations.toSorted((a, b) => a - b)[Math.floor(durations.length / 2)] ?? Number.NaN;
}

/** In ms, by the clock. */
export async function timeOf(work: () => unknown): Promise<number> {
  const begun = performance.now();
  await work();
  return performance.now() - begun;
}

export async function middleOfFive(measure: () => Promise<number>): Promise<number> {
  const figures: number[] = [];
  for (let i = 0; i < 5; i++) figures.push(await measure());
  return median(figures);
}

function nextPicture(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}
