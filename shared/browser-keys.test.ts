import { expect, test } from "vitest";
import { press } from "../test/harness/key-press";
import { isBrowserCommand } from "./browser-keys";

function stopped(keys: string[], isMac: boolean, ownWindow: string | null): string[] {
  return keys.filter((key) => isBrowserCommand(press(key), isMac, ownWindow));
}

const COMMANDS = [
  ...["Ctrl+n", "Ctrl+t", "Ctrl+w", "Ctrl+r", "Ctrl+p", "Ctrl+Shift+N", "Ctrl+Shift+Delete"],
  ...["F1", "F5", "Ctrl+F4", "Ctrl+Shift+I", "Shift+Escape", "Alt+ArrowLeft", "Alt+f"],
];
const NO_COMMANDS = [
  ...["a", "N", "Enter", "Escape", "Delete", "ArrowLeft", "Shift+ArrowLeft", "Ctrl+ArrowLeft"],
  ...["Ctrl+Backspace", "Ctrl+Home", "Ctrl+c", "Ctrl+v", "Ctrl+z", "Ctrl+Shift+Z", "Ctrl+a"],
  ...["Ctrl++", "Ctrl+-", "Ctrl+0", "F11", "F12", "Alt+F4", "Ctrl+f", "Ctrl+g", "F3"],
  ...["AltGr+@", "Ctrl+Alt+AltGr+€", "Ctrl+Alt+\\"], // typed with AltGr, on Windows too
];

test("stops what would open windows, leave the page or end the program, and nothing else", () => {
  expect(stopped([...COMMANDS, ...NO_COMMANDS], false, "yes")).toEqual(COMMANDS);
});

test("leaves developers what they need, and any other browser all", () => {
  const left = ["Ctrl+r", "F5", "Ctrl+Shift+I"];
  const others = COMMANDS.filter((keys) => !left.includes(keys));
  expect(stopped(COMMANDS, false, "development")).toEqual(others);
  expect(stopped(COMMANDS, false, null)).toEqual([]);
});

test("on macOS Option types, and the system has keys of its own", () => {
  const keys = [
    ...["Cmd+n", "Cmd+q", "Cmd+h", "Alt+f", "Alt+ArrowLeft", "Ctrl+n"],
    ...["Ctrl+Cmd+f", "Ctrl+Cmd+d", "Alt+Cmd+m", "Shift+Cmd+?"],
  ];
  expect(stopped(keys, true, "yes")).toEqual(["Cmd+n"]);
});
