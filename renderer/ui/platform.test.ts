import { afterEach, expect, test, vi } from "vitest";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

async function sayOn(platform: string, text: string): Promise<string> {
  vi.stubGlobal("navigator", { platform });
  const { inSystemWords } = await import("./platform");
  return inSystemWords(text);
}

test.each([
  ["Graph (⌘⇧G)", "Graph (Ctrl+Shift+G)"],
  ["⇧⌘PageUp or ⌥↑", "Ctrl+Shift+PageUp or Alt+↑"],
  ["⌘", "Ctrl"],
  ["⎋", "Esc"],
  ["Click with ⌘ held (or ⇧)", "Click with Ctrl held (or Shift)"],
  ["Reveal in Finder", "Show in folder"],
  ["It runs on your Mac.", "It runs on this computer."],
  ["They lie in your macOS Keychain.", "They lie in your system's keychain."],
  ['Delete "The ⌘ on your Mac.md"?', 'Delete "The ⌘ on your Mac.md"?'],
])("%s", async (text, elsewhere) => {
  expect(await sayOn("Linux x86_64", text)).toBe(elsewhere);
  vi.resetModules();
  expect(await sayOn("MacIntel", text)).toBe(text);
});
