/*
 * Presses keys as different keyboards send them and checks which menu command they name, if any.
 */
import { expect, test } from "vitest";
import { press } from "../test/harness/key-press";
import { findMenuCommand } from "./menu-keys";

// Shift is part of the name, so "Mod+Shift+S" finds nothing although "Mod+S" does. "|" is looked
// up as "\", the way the table writes that key.
test.each([
  ["Ctrl+s", "", "vault:save"],
  ["Ctrl+S", "", "vault:save"], // with Caps Lock
  ["Ctrl+Shift+S", "", null],
  ["Ctrl+Shift+L", "", "library:browse"],
  ["Ctrl+Shift+|", "Backslash", "vault:toggle-sidebar-right"],
  ["Ctrl+σ", "KeyS", "vault:save"], // on a Greek keyboard
  ["Ctrl+'", "KeyW", "vault:close-tab"], // on a Hebrew one
  ["Ctrl+Alt+s", "", null], // AltGr on Windows
  ["s", "", null],
])("%s is the key of %s %s", (keys, code, id) => {
  expect(findMenuCommand(press(keys, code), false)).toBe(id);
});

test("macOS has the Command key", () => {
  expect(findMenuCommand(press("Cmd+,"), true)).toBe("app:open-preferences");
  expect(findMenuCommand(press("Ctrl+s"), true)).toBeNull();
});
