/*
 * Tests how pages connect, leave and hand over their last words, with a fake clock and emitters in
 * place of sockets. `openPage` connects one, collects the frames sent to it and feeds messages in.
 * Pages, deliveries and hooks belong to the tested module and outlast a test, so each test closes
 * its pages: one left open would be the main window of the next.
 */
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { allHandlersReady, createIpcHandler } from "./ipc";
import {
  askPagesToFinish,
  broadcast,
  connectPage,
  deliverToMainWindow,
  onAllWindowsClosed,
  onAskingPageGone,
  reportAllWindowsClosed,
  takeLastWords,
} from "./windows";

const closed = vi.fn();
// Registered first, so `closed` is reached only if a failing hook doesn't stop those behind it.
onAllWindowsClosed(() => {
  throw new Error("a hook that fails");
});
onAllWindowsClosed(closed);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  closed.mockClear();
});
afterEach(() => vi.useRealTimers());

function openPage(id = "") {
  const sent: string[] = [];
  const socket = Object.assign(new EventEmitter(), { send: (frame: string) => sent.push(frame) });
  connectPage(socket as unknown as WebSocket, id);
  const receive = (message: object) => socket.emit("message", JSON.stringify([message]), false);
  return { sent, receive, close: () => socket.emit("close") };
}

test("a reload is no close, and only the last window counts", () => {
  const [first, second] = [openPage(), openPage()];
  first.close();
  vi.advanceTimersByTime(60_000);
  expect(closed).not.toHaveBeenCalled();

  second.close();
  // 1000 ms is within the 3000 ms that a reload may take, and the new page clears the timer.
  vi.advanceTimersByTime(1000);
  const reloaded = openPage();
  vi.advanceTimersByTime(60_000);
  expect(closed).not.toHaveBeenCalled();

  reloaded.close();
  vi.advanceTimersByTime(60_000);
  expect(closed).toHaveBeenCalledOnce();
});

test("a page has gone when it is closed or loaded again, not when its connection breaks", async () => {
  const gone = vi.fn();
  createIpcHandler("recents:read", async () => {
    onAskingPageGone(gone);
    return [];
  });
  allHandlersReady();
  const page = openPage("first");
  page.receive({ kind: "request", id: 1, name: "recents:read", args: [] });
  // Lets the handler run, so that its hook is registered before the page closes.
  await vi.advanceTimersByTimeAsync(0);
  page.close();
  // The same id within 3000 ms means that only the connection was lost. Below, "second" comes
  // instead, and the hook for "first" runs.
  const again = openPage("first");
  vi.advanceTimersByTime(60_000);
  expect(gone).not.toHaveBeenCalled();
  again.close();
  const other = openPage("second");
  vi.advanceTimersByTime(60_000);
  expect(gone).toHaveBeenCalledOnce();
  other.close();
});

test("whoever knows that the window has gone need not wait, except for its last words", async () => {
  const page = openPage();
  const reported = reportAllWindowsClosed();
  await vi.advanceTimersByTimeAsync(100);
  expect(closed).not.toHaveBeenCalled();
  // A closed page counts as finished, so the hooks run now. That also clears the 3000 ms timer,
  // which would else run them again.
  page.close();
  await vi.advanceTimersByTimeAsync(100);
  await reported;
  vi.advanceTimersByTime(60_000);
  expect(closed).toHaveBeenCalledOnce();
});

test("a page that doesn't answer holds nobody up for more than 5 s, however often it is asked", async () => {
  const page = openPage();
  const finished = askPagesToFinish();
  await vi.advanceTimersByTimeAsync(5000);
  await finished;
  // The page still owes its first answer, so it isn't asked again and there is nothing to wait
  // for.
  const finishedAgain = askPagesToFinish();
  await vi.advanceTimersByTimeAsync(100);
  await finishedAgain;
  page.close();
});

test("events reach every window, and none is no failure", () => {
  const [main, other] = [openPage(), openPage()];
  broadcast("study:tree-changed", "/study");
  expect([main.sent.length, other.sent.length]).toEqual([1, 1]);
  main.close();
  other.close();
  broadcast("study:tree-changed", "/study");
  expect([main.sent.length, other.sent.length]).toEqual([1, 1]);
});

test("a delivery comes again after each reload, until a page has dealt with it", () => {
  deliverToMainWindow("study:deep-link", { kind: "bible", ref: "Ruth 1" });
  const first = openPage();
  const reloaded = openPage(); // it may connect before the old page has gone
  // The main window is the page that connected first, so the second gets nothing until that one
  // closes.
  expect([first.sent.length, reloaded.sent.length]).toEqual([1, 0]);
  first.close();
  // The frame is the same down to its id, by which the page reports it as dealt with.
  expect(reloaded.sent).toEqual(first.sent);

  const [{ id }] = JSON.parse(first.sent[0] ?? "");
  reloaded.receive({ kind: "delivered", id });
  reloaded.close();
  const next = openPage();
  expect(next.sent).toEqual([]);
  next.close();
});

test("last words count although the page has gone before they are read", async () => {
  const write = vi.fn();
  createIpcHandler("settings:write", write);
  allHandlersReady();
  // Closed, the page is still known for 5000 ms, which lets its last words find it by its id.
  openPage().close();
  const request = { kind: "request", id: 1, name: "settings:write", args: [{}] };
  // A promise runs its function at once, so the real `resolve` is in place before anyone calls
  // this.
  let finishReading = (_frames: string[]) => {};
  const reading = new Promise<string[]>((resolve) => {
    finishReading = resolve;
  });
  void takeLastWords("", reading);
  // No page is left to ask, so this waits only for the handover, which is still unread after the
  // first 100 ms.
  const finished = askPagesToFinish();
  await vi.advanceTimersByTimeAsync(100);
  finishReading([JSON.stringify([request])]);
  await vi.advanceTimersByTimeAsync(100);
  await finished;
  expect(write).toHaveBeenCalledOnce();
});
