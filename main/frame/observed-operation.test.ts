/*
 * Checks that each run of an observed operation reports its start and its end, and that the caller
 * gets the result or the error unchanged. Observers sit in one shared set, which is emptied after
 * each test so that none hears the next one's events.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type OperationEvent, observers, runObservedOperation } from "./observed-operation";

afterEach(() => {
  observers.clear();
  vi.restoreAllMocks();
});

test("reports a long operation to every observer and hands on its outcome", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const events: OperationEvent[] = [];
  // Added first, this one shows that a failing observer keeps neither the others nor the operation
  // from going on.
  observers.add(() => {
    throw new Error("not now");
  });
  observers.add((event) => events.push(event));

  const options = { id: "kjv:1.0", retryCount: 2, retryable: true };
  const install = (fn: () => Promise<string>) =>
    runObservedOperation("library.install", fn, options);
  expect(await install(async () => "installed")).toBe("installed");
  await expect(install(() => Promise.reject(new Error("offline")))).rejects.toThrow("offline");

  const run = { operation: "library.install", id: "kjv:1.0", retryCount: 2 };
  const elapsedMs = expect.any(Number);
  // A success reports `retryable` as false although the options say true.
  expect(events).toEqual([
    { ...run, phase: "start", elapsedMs: 0, retryable: true },
    { ...run, phase: "success", elapsedMs, retryable: false },
    { ...run, phase: "start", elapsedMs: 0, retryable: true },
    { ...run, phase: "failure", elapsedMs, retryable: true, error: "offline" },
  ]);
  // Two runs with two events each make the failing observer throw four times.
  expect(log).toHaveBeenCalledTimes(4);
});
