import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DeferredMutation } from "./deferred-mutation";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A mutation of texts whose writes take 100 ms, and a log of what happened to each text. */
function createMutation(failing: string[] = []) {
  const log: string[] = [];
  const mutation = new DeferredMutation<string>({
    debounceMs: 500,
    mutationFn: async (text) => {
      log.push(`write ${text}`);
      await new Promise((resolve) => setTimeout(resolve, 100));
      if (failing.includes(text)) throw new Error(`no room for ${text}`);
    },
    onSuccess: (text) => log.push(`wrote ${text}`),
    onError: (text, error) => log.push(`${text}: ${error.message}`),
  });
  return { mutation, log };
}

test("writes the last value of a burst, once it has been quiet", async () => {
  const { mutation, log } = createMutation();
  mutation.schedule("a");
  await vi.advanceTimersByTimeAsync(499);
  mutation.schedule("ab");
  expect(mutation.getPending()).toBe("ab");
  expect(mutation.getState()).toEqual({ isPending: false, isDirty: true, error: null });
  await vi.advanceTimersByTimeAsync(500);
  expect(mutation.getPending()).toBeNull();
  expect(mutation.getState()).toEqual({ isPending: true, isDirty: true, error: null });
  await vi.advanceTimersByTimeAsync(100);
  expect(mutation.getState()).toEqual({ isPending: false, isDirty: false, error: null });
  expect(log).toEqual(["write ab", "wrote ab"]);
});

test("writes every queued value as it was queued, one after another, past a failure", async () => {
  const { mutation, log } = createMutation(["first"]);
  mutation.schedule("first");
  void mutation.flush();
  mutation.schedule("second");
  void mutation.flush();
  mutation.schedule("third");
  let isFlushed = false;
  void mutation.flush().then(() => {
    isFlushed = true;
  });
  await vi.advanceTimersByTimeAsync(150);
  expect(mutation.getState().error).toEqual(new Error("no room for first"));
  await vi.advanceTimersByTimeAsync(149);
  expect(isFlushed).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  expect(isFlushed).toBe(true);
  expect(mutation.getState().error).toBeNull();
  expect(log).toEqual([
    "write first",
    "first: no room for first",
    "write second",
    "wrote second",
    "write third",
    "wrote third",
  ]);
});

test("starts everything that is left at once when it has to finish, and nothing twice", async () => {
  const { mutation, log } = createMutation();
  for (const text of ["running", "queued"]) {
    mutation.schedule(text);
    void mutation.flush();
  }
  await vi.advanceTimersByTimeAsync(0);
  mutation.schedule("held");
  mutation.finish();
  expect(log).toEqual(["write running", "write queued", "write held"]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(log.slice(3)).toEqual(["wrote running", "wrote queued", "wrote held"]);
  expect(mutation.getState()).toEqual({ isPending: false, isDirty: false, error: null });
});
