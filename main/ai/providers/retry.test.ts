/*
 * Checks how failures are sorted into aborted, transient and permanent, and how that verdict
 * steers the retries. The operations are mocks that reject, so the number of calls shows when
 * withRetry gives up. The delays run on the real clock.
 */
import { expect, test, vi } from "vitest";
import { FailedResponse } from "./requests";
import { classifyError, withRetry } from "./retry";

test.each<[unknown, ReturnType<typeof classifyError>]>([
  [Object.assign(new Error("fetch failed"), { name: "AbortError" }), "aborted"],
  ["fetch failed", "permanent"],
  [new Error("connect ECONNREFUSED 127.0.0.1:80"), "transient"],
  [new Error("Socket hang up"), "transient"],
  [new FailedResponse("no", 408, true), "transient"],
  [new FailedResponse("still loading", 400, true), "permanent"],
  [new FailedResponse("no", 500), "permanent"],
  [new FailedResponse("The model has not been loaded", 400), "transient"],
  [new Error("no"), "permanent"],
])("%s counts as %s", (failure, kind) => {
  expect(classifyError(failure)).toBe(kind);
});

const refused = new Error("ECONNREFUSED");

test("tries three times, and reports the last failure", async () => {
  const { signal } = new AbortController();
  const last = new Error("fetch failed");
  // The one-time rejection is used up first, so the first try fails with refused and the two after
  // it with last.
  const operation = vi.fn().mockRejectedValue(last).mockRejectedValueOnce(refused);
  const begunAt = performance.now();
  await expect(withRetry(operation, { signal })).rejects.toBe(last);
  expect(operation).toHaveBeenCalledTimes(3);
  expect(performance.now() - begunAt).toBeGreaterThan(740); // 250 ms and 500 ms
});

test("stops waiting for the next try with the person", async () => {
  const abort = new AbortController();
  const operation = vi.fn().mockRejectedValue(refused);
  // With a wait of 100 seconds, the test ends in time only if the abort cuts the wait short.
  const retried = withRetry(operation, { signal: abort.signal, baseDelayMs: 100_000 });
  await vi.waitFor(() => expect(operation).toHaveBeenCalled());
  abort.abort();
  await expect(retried).rejects.toMatchObject({ name: "AbortError", message: "aborted" });
  // A signal that is aborted beforehand keeps the operation from running, so the count stays at 1.
  await expect(withRetry(operation, { signal: abort.signal })).rejects.toThrow("aborted");
  expect(operation).toHaveBeenCalledTimes(1);
});
