import packageFile from "../../package.json";
import { formatCombo } from "../../shared/hotkeys";
import { findWorkingHotkey } from "../../shared/own-hotkeys";
import type { HotkeyMap } from "../../shared/settings";
import { openExternalLink } from "../frame/external-links";
import { createIpcHandler } from "../frame/ipc";
import type { ConnectedPage } from "../frame/windows";
import { type DesktopWindow, desktop } from "../host/types";
import { listMenus, type MenuAction, type MenuItem } from "./items";

/** The maker's pages on the web are named where every package names them. */
const { homepage, bugs }: { name: string; homepage?: string; bugs?: { url?: string } } =
  packageFile;

const MENUS = listMenus({
  system: process.platform,
  isDevelopment: Boolean(process.env.QUILLMARSH_DEV),
  documentation: homepage ?? null,
  issueTracker: bugs?.url ?? null,
});

/** `null` while the program's page shows in any other browser. */
let menuWindow: DesktopWindow | null = null;

/** Gives the program's menu to a window, in place of the one that had it. */
export function installAppMenu(window: DesktopWindow): void {
  menuWindow = window;
}

export function registerMenuHandlers(): void {
  createIpcHandler("menu:show-bar", (page, commandIds, hotkeys) => {
    void showMenuBar(page, commandIds, hotkeys); // the page needs no answer, and may be gone by then
  });
}

/** Shows the menu bar, and does what the person chooses there. */
async function showMenuBar(
  page: ConnectedPage,
  commandIds: string[],
  hotkeys: HotkeyMap,
): Promise<void> {
  const choice = await desktop().chooseFromMenuBar(
    MENUS.map(({ label, items }) => ({
      label,
      items: items.map(
        (item) =>
          item && {
            label: item.label,
            keys: formatCombo(findKeys(item, hotkeys, commandIds), process.platform === "darwin"),
            isDisabled: !canAct(item, commandIds),
          },
      ),
    })),
  );
  const item = choice && MENUS[choice.menu]?.items[choice.item];
  if (item && canAct(item, commandIds)) await act(item.action, page);
}

/** An item doesn't name a hotkey that runs another command now. */
function findKeys(
  { hotkey = "", action }: MenuItem,
  hotkeys: HotkeyMap,
  commandIds: string[],
): string {
  if (action?.kind !== "command") return hotkey;
  return findWorkingHotkey({ id: action.id, hotkey }, hotkeys, (id) => commandIds.includes(id));
}

function canAct(item: MenuItem, commandIds: string[]): item is MenuItem & { action: MenuAction } {
  switch (item.action?.kind) {
    case "command":
      return commandIds.includes(item.action.id);
    case "window":
      return menuWindow !== null;
    default:
      return item.action !== null;
  }
}

async function act(action: MenuAction, page: ConnectedPage): Promise<void> {
  switch (action.kind) {
    case "command":
      return send(page, action.id);
    case "web-page":
      return openExternalLink(action.address);
    case "window":
      return menuWindow?.perform(action.action);
  }
}

/** Asks a window for a command. Nothing happens when the window has gone. */
function send(window: ConnectedPage, cmd: string): void {
  window.send("menu:command", cmd);
}
