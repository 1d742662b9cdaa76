/*
 * Opens the main window on a fake desktop and follows what happens when it closes, when the
 * program is activated, and when a link leads out. `setDesktop` has to come before
 * `openMainWindow`, which takes the desktop from there.
 */
import { expect, test, vi } from "vitest";
import { createFakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { openMainWindow } from "./main-window";
import { onAllWindowsClosed } from "./windows";

const page = {
  address: "http://127.0.0.1:20000/",
  key: "key",
  earlier: { origin: "http://127.0.0.1:20001", onStorageMoved() {} },
};

test("the program ends with its window, when the services know that it has closed", async () => {
  const desktop = createFakeDesktop();
  setDesktop(desktop);
  const events: string[] = [];
  onAllWindowsClosed(() => events.push("closed"));
  await openMainWindow(page, () => events.push("quit"));
  await desktop.windows[0]?.close();
  // Reporting and quitting follow the close in later asynchronous steps, so the events are polled
  // for.
  await expect.poll(() => events).toEqual(["closed", "quit"]);
});

test("on macOS it stays, and a click in the dock opens a new window", async () => {
  const desktop = createFakeDesktop({ staysWithoutWindow: true });
  setDesktop(desktop);
  const quit = vi.fn();
  await openMainWindow(page, quit);
  // A window is open, so this must not add another.
  desktop.activate();
  expect(desktop.windows).toHaveLength(1);

  await desktop.windows[0]?.close();
  // Until the close has been dealt with, activating does nothing, so each poll tries again. The
  // second call comes while the first is still opening a window and must be ignored, or there
  // would be three.
  await expect
    .poll(() => {
      desktop.activate();
      desktop.activate();
      return desktop.windows.length;
    })
    .toBe(2);
  // The local storage has moved already, and has changed since.
  expect(desktop.windows[1]?.options).toMatchObject({ address: page.address, earlier: null });
  expect(quit).not.toHaveBeenCalled();
});

test("links that lead out go to the system when they are safe", async () => {
  const desktop = createFakeDesktop();
  setDesktop(desktop);
  await openMainWindow(page, () => {});
  for (const url of ["https://example.org/", "file:///etc/passwd", "mailto:a@example.org"]) {
    desktop.windows[0]?.options.onLeave(url);
  }
  expect(desktop.openedAddresses).toEqual(["https://example.org/", "mailto:a@example.org"]);
});
