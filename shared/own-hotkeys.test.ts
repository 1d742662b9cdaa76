/*
 * Checks how hotkeys that the person has changed rank against the usual ones: which command a
 * press runs, which key a command may still show, and which ids share a key. Settings are built by
 * laying a few changes over the defaults, since only a difference from the usual hotkey counts as
 * a change.
 */
import { expect, test } from "vitest";
import { press } from "../test/harness/key-press";
import { type CommandId, getCommand } from "./commands";
import { findByChangedHotkey, findHotkeyConflicts, findWorkingHotkey } from "./own-hotkeys";
import { DEFAULT_HOTKEYS } from "./settings";

// In the last case the sidebar comes first among the changes, yet the switcher wins: the order of
// `HOTKEY_COMMANDS` decides, not that of the settings.
test.each([
  ["a changed one", { "vault:new-note": "Mod+K" }, "Ctrl+k", "", "vault:new-note"],
  ["one that was written by hand", { "vault:new-note": "ctrl+k" }, "Ctrl+k", "", "vault:new-note"],
  ["a letter alone", { "vault:new-note": "K" }, "k", "", "vault:new-note"],
  [
    "the key's place on a Greek keyboard",
    { "palette:open": "Mod+K" },
    "Ctrl+κ",
    "KeyK",
    "palette:open",
  ],
  ["a shifted sign", { "palette:open": "Mod+Shift+?" }, "Ctrl+Shift+?", "Slash", "palette:open"],
  ["no usual one", {}, "Ctrl+n", "", null],
  ["no cleared one", { "vault:new-note": "" }, "Ctrl+n", "", null],
  [
    "of two changed ones the upper",
    { "sidebar:toggle-left": "F5", "vault:quick-switcher": "F5" },
    ...(["F5", "", "palette:quick-switcher"] as const),
  ],
])("a press runs %s", (_name, changes, keys, code, id) => {
  const hotkeys = { ...DEFAULT_HOTKEYS, ...changes };
  expect(findByChangedHotkey(press(keys, code), false, hotkeys, () => true)).toBe(id);
});

test("each command names the key that works", () => {
  // "Mod+N" is still the usual key of the new note, so two commands claim it. The changed one is
  // looked up first, which leaves the other with "".
  const hotkeys = { ...DEFAULT_HOTKEYS, "vault:quick-switcher": "Mod+N", "palette:open": "" };
  const keysOf = (id: CommandId) => findWorkingHotkey(getCommand(id), hotkeys);
  expect(keysOf("palette:quick-switcher")).toBe("Mod+N");
  expect(keysOf("vault:new-note")).toBe(""); // it is the switcher's now
  expect(keysOf("vault:open-folder")).toBe("Mod+O"); // which the switcher had before
  expect(keysOf("palette:open")).toBe("");
  expect(keysOf("vault:save")).toBe("Mod+S");
});

test.each([
  ["ctrl+n", "palette:open", ["vault:new-note", "another"]],
  ["Mod+K", "palette:open", []],
  ["", "palette:open", []],
])("%s is shared with all others that have it", (combo, id, conflicts) => {
  // Only this map is searched, so its ids need not belong to real commands. "palette:open" has the
  // wanted hotkey too but is left out as the one being asked about, and an empty combo doesn't
  // match "cleared".
  const hotkeys = {
    "vault:new-note": "Mod+N",
    "palette:open": "Mod+N",
    another: "Cmd + n",
    cleared: "",
  };
  expect(findHotkeyConflicts(combo, id, hotkeys)).toEqual(conflicts);
});
