/*
 * Builds the menus for one system at a time and compares their labels, lines included, in order,
 * so an item in the wrong place fails just as a missing one does. The options hold no web
 * addresses, and hotkeys and actions go unchecked here.
 */
import { expect, test } from "vitest";
import { listMenus, type Menu } from "./items";

const options = { isDevelopment: false, documentation: null, issueTracker: null };

/** The items of a menu, with a dash for each line. */
function read(menus: Menu[], label: string): string {
  const menu = menus.find((menu) => menu.label === label);
  // A label that no menu has gives an empty string, so a misspelt one fails in the comparison.
  return menu?.items.map((item) => item?.label ?? "-").join(", ") ?? "";
}

test.each(["linux", "win32"])("has six menus on %s", (system) => {
  const menus = listMenus({ ...options, system });
  const labels = menus.map(({ label }) => label);
  expect(labels).toEqual(["File", "Edit", "View", "Library", "Window", "Help"]);
  expect(read(menus, "File")).toBe("New Note, Open Folder…, -, Save, Close Tab, -, Quit");
  expect(read(menus, "Edit")).toBe(
    "Undo, Redo, -, Cut, Copy, Paste, Delete, -, Select All, -, Find, Replace",
  );
  expect(read(menus, "Window")).toBe("Minimize, Close");
});

test("has a seventh on macOS, which holds the preferences and the way out", () => {
  const menus = listMenus({ ...options, system: "darwin" });
  expect(menus).toHaveLength(7);
  // Taken by its place and not by its label, which also proves that this menu stands leftmost.
  expect(menus[0]?.items.map((item) => item?.label ?? "-").join(", ")).toBe(
    "About Quillmarsh, -, Preferences…, -, Services, -, Hide Quillmarsh, Hide Others, Show All, -, Quit Quillmarsh",
  );
  expect(read(menus, "File")).toBe("New Note, Open Folder…, -, Save, Close Tab");
  expect(read(menus, "Edit")).toBe(
    "Undo, Redo, -, Cut, Copy, Paste, Paste and Match Style, Delete, Select All, -, Find, Replace",
  );
});

test("only developers can reload the page", () => {
  const view = (isDevelopment: boolean) =>
    read(listMenus({ ...options, system: "linux", isDevelopment }), "View");
  // The pattern spans the neighbours to show that the group brings exactly one line of its own.
  expect(view(true)).toContain("-, Reload, Toggle Developer Tools, -, Actual Size");
  expect(view(false)).toContain("Toggle Reading View, -, Actual Size");
});
