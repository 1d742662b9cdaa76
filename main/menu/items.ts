/*
 * Turns the system's name, a development flag and two optional addresses into the menu bar as
 * plain data; nothing here draws or runs anything. `listMenus` sets the order, and small builders
 * below it make the items, each with a tagged action or `null`. `main/menu/app-menu.ts` shows the
 * result and finds the chosen item again by its menu's index and its own, so a `null` that draws a
 * line takes up an index like any item.
 */
import { type CommandId, getCommand } from "../../shared/commands";
import type { WindowAction } from "../host/types";

export interface Menu {
  label: string;
  /** `null` draws a line. */
  items: (MenuItem | null)[];
}

export interface MenuItem {
  label: string;
  /** In the form of `shared/hotkeys.ts`. */
  hotkey?: string;
  /** `null` where this system has nothing for it. */
  action: MenuAction | null;
}

/**
 * The `kind` decides who carries an action out. A new kind also needs its case in `canAct` of
 * `app-menu.ts`, where the default enables whatever has an action.
 */
export type MenuAction =
  /** Asks the window for the command of that id. */
  | { kind: "command"; id: CommandId }
  | { kind: "web-page"; address: string }
  /** What the desktop does with the window, or with what has the focus there. */
  | { kind: "window"; action: WindowAction };

interface MenuOptions {
  /** As in `process.platform`. */
  system: string;
  isDevelopment: boolean;
  /**
   * With `null`, Help offers the program's own help command instead.
   */
  documentation: string | null;
  /**
   * With `null`, the feedback command takes its place.
   */
  issueTracker: string | null;
}

/** The menu bar from left to right. */
export function listMenus(options: MenuOptions): Menu[] {
  const { isDevelopment, documentation, issueTracker } = options;
  const isMac = options.system === "darwin";
  // Gives a list to spread, so that a group and its dividing line come and go together: where the
  // condition fails, the empty list leaves no gap. A `null` among the arguments is a line, not a
  // missing item.
  const onlyOn = (isSuch: boolean, ...items: (MenuItem | null)[]) => (isSuch ? items : []);

  const applicationMenu: Menu = {
    label: "Quillmarsh",
    items: [
      unavailable("About Quillmarsh"),
      null,
      command("app:open-settings"),
      null,
      unavailable("Services"),
      null,
      unavailable("Hide Quillmarsh"),
      unavailable("Hide Others"),
      unavailable("Show All"),
      null,
      ofWindow("Quit Quillmarsh", "close", "Mod+Q"),
    ],
  };
  return [
    ...(isMac ? [applicationMenu] : []),
    {
      label: "File",
      items: [
        command("vault:new-note"),
        command("vault:open-folder"),
        null,
        command("vault:save"),
        command("vault:close-tab"),
        ...onlyOn(!isMac, null, ofWindow("Quit", "close")),
      ],
    },
    {
      label: "Edit",
      items: [
        ofWindow("Undo", "undo", "Mod+Z"),
        ofWindow("Redo", "redo", "Mod+Shift+Z"),
        null,
        ofWindow("Cut", "cut", "Mod+X"),
        ofWindow("Copy", "copy", "Mod+C"),
        ofWindow("Paste", "paste", "Mod+V"),
        ...onlyOn(isMac, ofWindow("Paste and Match Style", "paste-plain", "Mod+Shift+V")),
        ofWindow("Delete", "delete"),
        ...onlyOn(!isMac, null),
        ofWindow("Select All", "select-all", "Mod+A"),
        null,
        command("edit:find"),
        command("edit:replace"),
      ],
    },
    {
      label: "View",
      items: [
        command("view:open-bible"),
        command("view:open-graph"),
        command("view:open-heatmap"),
        null,
        command("view:toggle-left-sidebar"),
        command("view:toggle-right-sidebar"),
        command("vault:toggle-reading-view"),
        null,
        ...onlyOn(
          isDevelopment,
          ofWindow("Reload", "reload", "Mod+R"),
          ofWindow("Toggle Developer Tools", "developer-tools", "F12"),
          null,
        ),
        ofWindow("Actual Size", "actual-size", "Mod+0"),
        ofWindow("Zoom In", "zoom-in", "Mod++"),
        ofWindow("Zoom Out", "zoom-out", "Mod+-"),
        null,
        ofWindow("Toggle Full Screen", "full-screen", isMac ? undefined : "F11"),
      ],
    },
    {
      label: "Library",
      items: [
        command("library:browse"),
        command("library:open-installed"),
        null,
        command("library:check-updates"),
      ],
    },
    {
      label: "Window",
      items: [
        ofWindow("Minimize", "minimize"),
        ...(isMac
          ? [
              ofWindow("Zoom", "maximize"),
              null,
              unavailable("Bring All to Front"),
              null,
              ofWindow("Quillmarsh", "focus"),
            ]
          : [ofWindow("Close", "close")]),
      ],
    },
    {
      label: "Help",
      items: [
        documentation ? webPage("Documentation", documentation) : command("app:open-help"),
        issueTracker ? webPage("Report Issue", issueTracker) : command("app:send-feedback"),
      ],
    },
  ];
}

function command(id: CommandId): MenuItem {
  // The command's name serves as label unless it brings a `menuLabel`. Label and hotkey both come
  // from the shared definition, so they are changed there and not here.
  const { name, menuLabel = name, hotkey } = getCommand(id);
  return { label: menuLabel, hotkey, action: { kind: "command", id } };
}

/**
 * The hotkey given here is shown as it stands: `findKeys` in `app-menu.ts` looks into the person's
 * own hotkeys for commands alone.
 */
function ofWindow(label: string, action: WindowAction, hotkey?: string): MenuItem {
  return { label, hotkey, action: { kind: "window", action } };
}

function webPage(label: string, address: string): MenuItem {
  return { label, action: { kind: "web-page", address } };
}

/** macOS does these for its own programs alone. */
function unavailable(label: string): MenuItem {
  // Without an action `canAct` says no, so the item is shown but disabled.
  return { label, action: null };
}
