import {
  type AppSettings,
  DEFAULT_HOTKEYS,
  defaultSettings,
  isAppSettings,
  isRecord,
  mergeAi,
  overlay,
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
