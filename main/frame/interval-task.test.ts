/*
 * Drives the interval task with fake timers, so that ticks and durations come out exact. Warnings
 * and errors both land in one mock, which keeps their order and stays empty of earlier tests'
 * entries because it is reset after each. Every test starts a task with a 1000 ms interval and
 * moves the clock by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startIntervalTask } from "./interval-task";

const log = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(log);
  vi.spyOn(console, "error").mockImplementation(log);
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  log.mockReset();
});

const start = (task: () => unknown) => startIntervalTask({ name: "prune", intervalMs: 1000, task });

test("runs first after a full interval, and no more once it is stopped", async () => {
  const task = vi.fn();
  const handle = start(task);
  await vi.advanceTimersByTimeAsync(999);
  expect(task).toHaveBeenCalledTimes(0);
  // This reaches 2000 ms in all, so the ticks at 1000 and 2000 have run.
  await vi.advanceTimersByTimeAsync(1001);
  expect(task).toHaveBeenCalledTimes(2);
  handle.stop();
  // Resuming only resets the failure state. The cleared timer stays cleared.
  handle.resume();
  await vi.advanceTimersByTimeAsync(5000);
  expect(task).toHaveBeenCalledTimes(2);
});

test("skips the ticks that come while a run is in progress", async () => {
  // The run lasts from 1000 to 3500 ms, so the ticks at 2000 and 3000 are skipped. Both report
  // 0ms, as no run has finished yet.
  const task = vi.fn(() => new Promise((resolve) => setTimeout(resolve, 2500)));
  const handle = start(task);
  await vi.advanceTimersByTimeAsync(3400);
  expect(task).toHaveBeenCalledTimes(1);
  expect(log.mock.calls).toEqual([
    [
      "[interval:prune] skipping tick — previous run still in progress (last took 0ms, interval 1000ms)",
    ],
    [
      "[interval:prune] skipping tick — previous run still in progress (last took 0ms, interval 1000ms)",
    ],
  ]);
  await vi.advanceTimersByTimeAsync(200);
  expect(handle.getStats()).toEqual({
    running: false,
    paused: false,
    consecutiveFailures: 0,
    lastDurationMs: 2500,
  });
});

test("pauses after three failures in a row, until it is resumed", async () => {
  const failure = new Error("disk full");
  // The success in third place sets the count back to zero, so the pause comes with the sixth run
  // and not the fourth. The ticks at 7000, 8000 and 9000 then return without a run or a log entry.
  const outcomes = [failure, failure, null, failure, failure, failure, null];
  const task = vi.fn(async () => {
    const outcome = outcomes.shift();
    if (outcome) throw outcome;
  });
  const handle = start(task);
  await vi.advanceTimersByTimeAsync(9000);
  expect(task).toHaveBeenCalledTimes(6);
  expect(handle.getStats()).toMatchObject({ paused: true, consecutiveFailures: 3 });
  expect(log.mock.calls.slice(-2)).toEqual([
    ["[interval:prune] task failed (3/3)", failure],
    ["[interval:prune] paused after 3 consecutive failures; call resume() to retry"],
  ]);
  handle.resume();
  await vi.advanceTimersByTimeAsync(1000);
  expect(task).toHaveBeenCalledTimes(7);
  expect(handle.getStats()).toMatchObject({ paused: false, consecutiveFailures: 0 });
});
