import { readFileSync } from "node:fs";
import { join } from "node:path";
import {
  type AppSettings,
  DEFAULT_HOTKEYS,
  defaultSettings,
  isAppSettings,
  isRecord,
  mergeAi,
  overlay,
  type ThemeMode,
} from "../../shared/settings";

/** Its name in the user-data folder. */
export const SETTINGS_FILE = "settings.json";

/**
 * The settings that a file's text stands for: a key that an older version didn't know gets its
 * default. `null` when the text is no JSON or one value in it is illegal.
 */
export function parseSettings(text: string): AppSettings | null {
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isRecord(stored)) return null;

  const defaults = defaultSettings();
  const settings = {
    ...defaults,
    ...stored,
    hotkeys: overlay(DEFAULT_HOTKEYS, stored.hotkeys),
    ai: mergeAi(defaults.ai, stored.ai),
  };
  return isAppSettings(settings) ? settings : null;
}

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
