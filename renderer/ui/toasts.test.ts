import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dismissToast, pushToast, subscribeToasts, tellWhile, tryWithToast } from "./toasts";

/** Every list of messages that a container would have shown since it came, the latest last. */
let shown: string[][];
let leave: () => void;

function mountContainer(): void {
  shown = [];
  leave = subscribeToasts((toasts) => shown.push(toasts.map(({ message }) => message)));
}

beforeEach(() => {
  vi.useFakeTimers();
  mountContainer();
});

afterEach(() => {
  vi.runAllTimers();
  leave();
  vi.useRealTimers();
});

test("a toast stays 4 s, its own time, or until it is dismissed", () => {
  pushToast({ kind: "info", message: "usual" });
  pushToast({ kind: "info", message: "short", timeoutMs: 1000 });
  const id = pushToast({ kind: "error", message: "lasting", timeoutMs: 0 });
  vi.advanceTimersByTime(3999);
  expect(shown.at(-1)).toEqual(["usual", "lasting"]);
  vi.advanceTimersByTime(1);
  expect(shown.at(-1)).toEqual(["lasting"]);
  vi.advanceTimersByTime(3_600_000);
  expect(shown.at(-1)).toEqual(["lasting"]);
  dismissToast(id);
  expect(shown.at(-1)).toEqual([]);
});

test("dismissing a toast that is gone tells nobody", () => {
  const id = pushToast({ kind: "info", message: "gone" });
  vi.advanceTimersByTime(4000);
  const changes = shown.length;
  dismissToast(id);
  expect(shown).toHaveLength(changes);
});

test("toasts wait for a container while their time runs", () => {
  leave();
  pushToast({ kind: "info", message: "early" });
  vi.advanceTimersByTime(3000);
  pushToast({ kind: "info", message: "late" });
  vi.advanceTimersByTime(1000);
  mountContainer();
  expect(shown).toEqual([["late"]]);
});

test("a listener may change the list that it gets", () => {
  const end = subscribeToasts((toasts) => toasts.splice(0));
  pushToast({ kind: "info", message: "kept" });
  end();
  mountContainer();
  expect(shown).toEqual([["kept"]]);
});

test("what takes long is told until it is over", async () => {
  const operation = tellWhile("Renaming…", () => new Promise((end) => setTimeout(end, 60_000)));
  vi.advanceTimersByTime(999);
  expect(shown.at(-1)).toEqual([]);
  vi.advanceTimersByTime(59_000);
  expect(shown.at(-1)).toEqual(["Renaming…"]);
  vi.advanceTimersByTime(1);
  await operation;
  expect(shown.at(-1)).toEqual([]);
});

test.each([
  ["an error's message", new Error("The disk is full"), "The disk is full"],
  [
    "words for a full disk",
    new Error("ENOSPC: no space left on device, write"),
    "The disk is full",
  ],
  [
    "a sentence for a disk",
    new Error("EROFS: read-only file system, open 'a'"),
    "This disk is write-protected",
  ],
  [
    "what a network drive's break means",
    new Error("ENOTCONN: socket is not connected, open '/a/b, c.md'"),
    "The disk can’t be reached",
  ],
  ["the name of an error without one", new TypeError(""), "TypeError"],
  ["the text of anything else", "no such note", "no such note"],
])("a failed operation shows %s and gives null", async (_name, failure, message) => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const result = await tryWithToast(() => Promise.reject(failure), { context: "App.duplicate" });
  expect(result).toBeNull();
  expect(shown.at(-1)).toEqual([message]);
  expect(log).toHaveBeenCalledExactlyOnceWith("[App.duplicate]", failure);
  log.mockRestore();
});
