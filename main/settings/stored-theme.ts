import { readFileSync } from "node:fs";
import { join } from "node:path";
import { defaultSettings, type ThemeMode } from "../../shared/settings";
import { parseSettings, SETTINGS_FILE } from "./settings-file";

/**
 * The theme setting, for the start, when the back end hasn't loaded yet: so this file imports
 * little. It is the one that the window reads later, or the page would change its colours then.
 */
export function readStoredTheme(userDataFolder: string): ThemeMode {
  const defaults = defaultSettings();
  try {
    const text = readFileSync(join(userDataFolder, SETTINGS_FILE), "utf-8");
    return (parseSettings(text) ?? defaults).theme;
  } catch {
    return defaults.theme; // a first start has no file
  }
}
