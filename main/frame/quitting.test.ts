/*
 * Takes the program through its end under fake time. Hooks, writes and the exit leave their names
 * in `events`, so one list shows their order. The module is loaded afresh for each test, as it
 * keeps its hooks and queues and lets `quit` run only once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";

const events: string[] = [];
let quitting: typeof import("./quitting");

beforeEach(async () => {
  events.length = 0;
  vi.useFakeTimers();
  // Unlike the real one this returns, so `quit` resolves and can be awaited.
  vi.spyOn(process, "exit").mockImplementation(() => events.push("exit") as never);
  vi.resetModules(); // each test is a program of its own
  quitting = await import("./quitting");
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("ends when everyone knows and the last writes are done, whatever fails", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  quitting.onQuit(() => {
    events.push("first hook");
    throw new Error("no more");
  });
  quitting.onQuit(() => events.push("second hook"));
  quitting.finishBeforeQuit("notes", async () => {
    await new Promise((resolve) => setTimeout(resolve, 4000));
    events.push("written");
  });
  quitting.finishBeforeQuit("settings", () => Promise.reject(new Error("disk full")));

  const end = quitting.quit();
  void quitting.quit(); // Ctrl+C may arrive twice
  await vi.advanceTimersByTimeAsync(3999);
  // The hook that threw hasn't stopped the second, and the write due at 4000 ms still holds up the
  // exit.
  expect(events).toEqual(["first hook", "second hook"]);
  await vi.advanceTimersByTimeAsync(1);
  await end;
  expect(events).toEqual(["first hook", "second hook", "written", "exit"]);
});

// Only "notes" are asked about again after the 5 s, for one more second; then a kill is set for
// the exit. `once` is replaced below, so nothing is killed here.
test.each([
  ["notes", ["killed at its exit", "exit"]], // their disk would hold it
  ["transcriptions", ["exit"]],
])("gives up on %s that never end", async (name, expected) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(process, "once").mockImplementation((event) => {
    events.push(`killed at its ${String(event)}`);
    return process;
  });
  quitting.finishBeforeQuit(name, () => new Promise(() => {}));
  quitting.finishBeforeQuit("settings", () => Promise.resolve());
  const end = quitting.quit();
  await vi.advanceTimersByTimeAsync(5000);
  await vi.advanceTimersByTimeAsync(1000);
  await end;
  expect(events).toEqual(expected);
  // "settings" has settled and isn't named.
  expect(warn.mock.calls).toEqual([[`[quit] gave up on: ${name}`]]);
});
