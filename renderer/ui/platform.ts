/** Whether the window runs on a system of Apple's, where Command takes the place of Control. */
export const IS_MAC = /Mac|iPhone|iPad|iPod/i.test(navigator.platform);

/** The name of the key that the window's shortcuts are held with. */
const MOD_KEY = IS_MAC ? "⌘" : "Ctrl";

const KEY_NAMES = { "⌘": MOD_KEY, "⌥": "Alt", "⇧": "Shift", "⎋": "Esc" };
const OTHER_WORDS: Record<string, string> = {
  "Reveal in Finder": "Show in folder",
  "your Mac": "this computer",
  "your macOS Keychain": "your system's keychain",
};

/**
 * A text that speaks of a Mac in the words of the system that runs: "⌘⇧G" as "Ctrl+Shift+G". Whoever
 * draws texts calls it, not who writes them. What stands in quotes is a name, and stays.
 */
export function inSystemWords(text: string): string {
  if (IS_MAC) return text;
  return text.replace(
    /"[^"]*"|Reveal in Finder|your Mac|your macOS Keychain|[⌘⌥⇧⎋]+(?=([^\s)])?)/g,
    (found, key?: string) => {
      if (!/^[⌘⌥⇧⎋]/.test(found)) return OTHER_WORDS[found] ?? found;
      const names = Object.entries(KEY_NAMES).filter(([sign]) => found.includes(sign));
      return names.map(([, name]) => name).join("+") + (key ? "+" : "");
    },
  );
}
