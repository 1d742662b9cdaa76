import { expect, test } from "vitest";
import { press } from "../test/harness/key-press";
import { type CommandId, findByPress } from "./commands";

const canRunAll = () => true;

test.each([
  ["a letter", "Ctrl+s", "", "vault:save"],
  ["with Caps Lock", "Ctrl+S", "", "vault:save"],
  ["with Shift", "Ctrl+Shift+S", "", null],
  ["its neighbour with Shift", "Ctrl+Shift+N", "", "vault:new-from-template"],
  ["a backslash", "Ctrl+\\", "", "view:toggle-left-sidebar"],
  ["a backslash that Shift makes another sign", "Ctrl+Shift+|", "", "view:toggle-right-sidebar"],
  ["a comma that needs Shift", "Ctrl+Shift+,", "", "app:open-settings"],
  ["a Greek keyboard", "Ctrl+σ", "KeyS", "vault:save"],
  ["a Hebrew keyboard, where W has a sign", "Ctrl+'", "KeyW", "vault:close-tab"],
  ["a Dvorak keyboard, by its letters", "Ctrl+p", "KeyR", "palette:open"],
  ["a Dvorak keyboard, by its comma", "Ctrl+,", "KeyW", "app:open-settings"],
  ["a German keyboard, in the place of a bracket", "Ctrl+ü", "BracketLeft", "navigate:back"],
  [
    "a German keyboard, in the place of a backslash",
    "Ctrl+#",
    "Backslash",
    "view:toggle-left-sidebar",
  ],
  [
    "a French keyboard, where Shift makes a sign",
    "Ctrl+Shift+µ",
    "Backslash",
    "view:toggle-right-sidebar",
  ],
  ["a German plus, which zooms", "Ctrl++", "BracketRight", null],
  ["AltGr that types a bracket on Windows", "Ctrl+Alt+AltGr+[", "Digit8", null],
  ["AltGr that types a backslash, unnamed", "Ctrl+Alt+\\", "Minus", null],
  ["no modifier", "s", "", null],
  ["the modifier of another system", "Cmd+s", "", null],
])("%s: %s", (_name, keys, code, id) => {
  expect(findByPress(press(keys, code), false, canRunAll)).toBe(id);
});

test("macOS has the Command key, also with Option", () => {
  expect(findByPress(press("Cmd+p"), true, canRunAll)).toBe("palette:open");
  expect(findByPress(press("Cmd+Alt+π", "KeyP"), true, canRunAll)).toBe("palette:open");
  expect(findByPress(press("Ctrl+p"), true, canRunAll)).toBeNull();
  expect(findByPress(press("Ctrl+Cmd+f"), true, canRunAll)).toBeNull(); // the full screen
});

test("commands with the same key take turns, the upper one first", () => {
  const find = (...able: CommandId[]) =>
    findByPress(press("Ctrl+o"), false, (id) => able.includes(id));
  expect(find("vault:open-folder", "palette:quick-switcher")).toBe("palette:quick-switcher");
  expect(find("vault:open-folder")).toBe("vault:open-folder");
  expect(find("vault:save")).toBeNull();
});
