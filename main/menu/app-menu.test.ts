/*
 * Shows the menu bar on a fake desktop, lets a pretended person choose items and checks what comes
 * of it. A choice leaves its trace either in `sent`, as a message to the page, or in a window's
 * `performed` list. The tests share one desktop and run in order: the window opened in the first
 * stays, and the last looks up its item in the menus that the one before has shown.
 */
import { expect, test, vi } from "vitest";
import type { HotkeyMap } from "../../shared/settings";
import { allHandlersReady, answerRequest } from "../frame/ipc";
import { createFakeDesktop } from "../host/fake";
import { setDesktop, type WindowOptions } from "../host/types";
import { installAppMenu, registerMenuHandlers } from "./app-menu";

const desktop = createFakeDesktop();
setDesktop(desktop);
registerMenuHandlers();
allHandlersReady();

const sent: unknown[] = [];
const page = { send: (...event: unknown[]) => void sent.push(event) };

/** Resolves when the person has seen it, and what was chosen is done. */
async function showMenuBar(commandIds: string[], hotkeys: HotkeyMap = {}): Promise<void> {
  // Emptied first, so that the wait below can't be satisfied by the menus of an earlier showing.
  desktop.menus = [];
  await answerRequest(page, "menu:show-bar", [commandIds, hotkeys]);
  // Polls every millisecond because `tryAll` shows the bar once for each item.
  await vi.waitFor(() => expect(desktop.menus).not.toEqual([]), { interval: 1 });
  // Lets promise callbacks that are already due run, so the effect of the choice is recorded
  // before anyone looks.
  await new Promise((resolve) => setImmediate(resolve));
}

/** Lets the person choose an item, or nothing, and hands back what has come of it. */
async function choose(menu = -1, item = -1): Promise<unknown[]> {
  // The defaults of -1 match no menu and no item, which stands for closing the bar without a
  // choice.
  desktop.menuChoice = { menu, item };
  sent.length = 0;
  for (const { performed } of desktop.windows) performed.length = 0;
  // Just these two commands are on offer, which is why "New Note" stays disabled throughout.
  await showMenuBar(["vault:save", "view:open-heatmap"]);
  return [...sent, ...desktop.windows.flatMap(({ performed }) => performed)];
}

/** The labels of all items that can be chosen, after each was seen to act and all others not. */
async function tryAll(): Promise<string[]> {
  await choose();
  const acting: string[] = [];
  // Each `choose` puts a new array into `desktop.menus`, while this loop goes on over the one from
  // the first showing.
  for (const [menu, { items }] of desktop.menus.entries()) {
    for (const [item, shown] of items.entries()) {
      // An entry without an item is skipped but still counted, so the indexes stay those of the
      // menu.
      if (!shown) continue;
      // An enabled item must have exactly one effect, a disabled one none even when chosen. The
      // label tells which item failed.
      expect(await choose(menu, item), shown.label).toHaveLength(shown.isDisabled ? 0 : 1);
      if (!shown.isDisabled) acting.push(shown.label);
    }
  }
  return acting;
}

test("each item acts or is disabled", async () => {
  // Any other browser has a window that isn't ours.
  expect(await tryAll()).toEqual(["Save", "Open Canon Heatmap"]);

  // From here on there is a window of our own, so items such as Undo and Zoom In have something to
  // act on.
  installAppMenu(await desktop.openWindow({} as WindowOptions));
  const acting = await tryAll();
  expect(acting).toEqual(expect.arrayContaining(["Save", "Undo", "Paste", "Zoom In", "Minimize"]));
  expect(acting).not.toContain("New Note");
});

test("an item names the key that runs its command now", async () => {
  const keysOf = async (label: string, commandIds: string[], hotkeys?: HotkeyMap) => {
    await showMenuBar(commandIds, hotkeys);
    const items = desktop.menus.flatMap((menu) => menu.items);
    return items.find((item) => item?.label === label)?.keys;
  };
  const [folder, key] = ["Open Folder…", process.platform === "darwin" ? "⌘O" : "Ctrl+O"];
  expect(await keysOf(folder, ["vault:open-folder"])).toBe(key);
  // With the quick switcher on offer too, the key no longer belongs to the folder command, and its
  // item names none.
  expect(await keysOf(folder, ["vault:open-folder", "palette:quick-switcher"])).toBe("");
  // A key set by the person is shown even on an item whose command isn't on offer.
  expect(await keysOf("New Note", [], { "vault:new-note": "F2" })).toBe("F2");
});

test("a command goes to the window that it was chosen in", async () => {
  const menu = desktop.menus.findIndex(({ label }) => label === "View");
  const item = desktop.menus[menu]?.items.findIndex((item) => item?.label.includes("Heatmap"));
  expect(await choose(menu, item)).toEqual([["menu:command", "view:open-heatmap"]]);
});
