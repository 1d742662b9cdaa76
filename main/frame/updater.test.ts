/*
 * Tests the updater with no service and with an event emitter in its place. The handler for a
 * restart stays registered once a service was set up, so the test without one has to run first.
 */
import { EventEmitter } from "node:events";
import { beforeEach, expect, test, vi } from "vitest";
import { allHandlersReady, answerRequest } from "./ipc";
import { setupAutoUpdater, type UpdateService } from "./updater";
import * as windows from "./windows";

const sender = { send() {} };
const broadcast = vi.spyOn(windows, "broadcast");
beforeEach(() => allHandlersReady());

test("without an update service the log says so, and nothing restarts", async () => {
  const log = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { isTTY } = process.stderr;
  // In a terminal the setup returns without a word. The old value is put back before the first
  // check, which may throw.
  process.stderr.isTTY = false;
  setupAutoUpdater(null);
  process.stderr.isTTY = isTTY;
  expect(log).toHaveBeenCalledExactlyOnceWith(
    "[updater] update-service not installed — skipping auto-update setup",
  );
  await expect(answerRequest(sender, "updater:restart", [])).rejects.toThrow("nothing answers");
});

test("every window hears of updates, and a failed check stays in the log", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const service = Object.assign(new EventEmitter(), {
    checkForUpdates: () => Promise.reject(new Error("offline")),
    quitAndInstall: vi.fn(),
  });
  setupAutoUpdater(service as unknown as UpdateService);
  service.emit("update-downloaded", { version: "2.0.0" });
  // An emitter without a listener for "error" would throw here.
  service.emit("error", new Error("broken"));
  // The reported error is logged at once, the failed check only when its promise has rejected.
  // Just the former is broadcast, hence two log entries but one "error" event below.
  await vi.waitFor(() => expect(log).toHaveBeenCalledTimes(2));
  expect(broadcast.mock.calls).toEqual([
    ["updater:event", { event: "update-downloaded", payload: { version: "2.0.0" } }],
    ["updater:event", { event: "error", payload: "Error: broken" }],
  ]);
  await answerRequest(sender, "updater:restart", []);
  expect(service.quitAndInstall).toHaveBeenCalledOnce();
});
