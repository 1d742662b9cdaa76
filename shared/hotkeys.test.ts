/*
 * Tables of written hotkeys and of key presses pin down the one form that a hotkey is brought
 * into, and how it is then shown. Every row goes through one of three functions, and no state is
 * carried from row to row.
 */
import { expect, test } from "vitest";
import { press } from "../test/harness/key-press";
import { eventToCombo, formatCombo, normalizeCombo } from "./hotkeys";

test.each([
  ["cmd+shift+k", "Mod+Shift+K"],
  ["Shift + Option + ctrl + p", "Mod+Alt+Shift+P"],
  ["Shift+Mod+\\", "Mod+Shift+\\"],
  ["Mod+A+B", "Mod+B"],
  ["mod+enter", "Mod+enter"],
  ["Mod+Shift", ""],
  ["  ", ""],
])("%s is %s", (written, hotkey) => {
  expect(normalizeCombo(written)).toBe(hotkey);
});

// In "Mod++" only the first plus has a sign behind it, so the split gives "Mod" and "+", and the
// last plus survives as the key.
test.each([
  ["Mod+Shift+\\", "Ctrl+Shift+\\", "⌘⇧\\"],
  ["Mod+Alt+ArrowUp", "Ctrl+Alt+↑", "⌘⌥↑"],
  ["Mod++", "Ctrl++", "⌘+"],
  ["F11", "F11", "F11"],
  ["", "", ""],
])("%s reads %s, and on macOS %s", (hotkey, elsewhere, onMac) => {
  expect([formatCombo(hotkey, false), formatCombo(hotkey, true)]).toEqual([elsewhere, onMac]);
});

test.each([
  ["Ctrl+k", "Mod+K"],
  ["Cmd+k", "Mod+K"],
  ["Ctrl+ ", "Mod+Space"],
  ["a", "A"],
  ["F5", "F5"],
  ["Alt+Shift+ArrowDown", "Alt+Shift+ArrowDown"],
  ["Shift+?", "Shift+?"],
  ["Shift+Escape", "Shift+Escape"],
  ["Ctrl+Shift+|", "Mod+Shift+\\"], // as the usual hotkey of the right sidebar
  ["Shift+Shift", null],
  ["Ctrl++", null],
])("the press %s chooses %s", (keys, combo) => {
  expect(eventToCombo(press(keys), false)).toBe(combo);
});

test("on macOS a letter that Option has made another sign of chooses the letter", () => {
  expect(eventToCombo(press("Alt+Dead", "KeyN"), true)).toBe("Alt+N");
  expect(eventToCombo(press("Cmd+Alt+ƒ", "KeyF"), true)).toBe("Mod+Alt+F");
  // Without macOS the code "BracketLeft" plays no part: the key "ü" itself is put in upper case.
  expect(eventToCombo(press("Alt+ü", "BracketLeft"), false)).toBe("Alt+Ü"); // as a German keyboard has it
});
