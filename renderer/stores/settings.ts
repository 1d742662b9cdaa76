import { useCallback, useEffect } from "react";
import { type AppSettings, defaultSettings } from "../../shared/settings";
import { api } from "../api";
import { onLastWords } from "./last-words";
import { type SettingsState, SettingsStore, type SettingsUpdate } from "./settings-store";
import { usePartOf } from "./store";

const defaults = defaultSettings();
// The page comes in the colours of the stored theme, before any setting can be read.
if (document.documentElement.dataset.theme === "light") defaults.theme = "light";

const store = new SettingsStore(api.settings, defaults);
onLastWords(store.finish);

/** The settings as they are shown this moment. */
export function currentSettings(): AppSettings {
  return store.getState().settings;
}

/** The same, once the stored ones have been read. Never fails. */
export const loadSettings = store.loadFromDisk;

export const flushSettings = store.flush;
export const reloadSettings = store.reload;

/** Changes the newest settings, whatever others have changed since they were last drawn. */
export function changeSettings(change: (current: AppSettings) => AppSettings): void {
  store.change(change, currentSettings());
}

export function changeSetting<Key extends keyof AppSettings>(
  key: Key,
  value: AppSettings[Key],
): void {
  changeSettings((current) => ({ ...current, [key]: value }));
}

/** One setting. What shows it rests while others change. */
export function useSetting<Key extends keyof AppSettings>(key: Key): AppSettings[Key] {
  return usePartOfSettings(({ settings }) => settings[key]);
}

/** A part of the state, which must be the same object for as long as it says the same. */
export function usePartOfSettings<Part>(pick: (state: SettingsState) => Part): Part {
  useEffect(() => {
    void store.loadFromDisk();
  }, []);
  return usePartOf(store, pick);
}

/**
 * All settings, and the ways to change them. It draws its component anew at every change: whoever
 * shows one of them takes `useSetting`.
 */
export function useSettings() {
  const state = usePartOfSettings((state) => state);
  const { settings } = state;

  // A whole record was made from the `settings` that came with the same `setSettings`.
  const setSettings = useCallback(
    (update: SettingsUpdate) => store.change(update, settings),
    [settings],
  );
  return { ...state, setSettings, flushSettings: store.flush, reloadSettings: store.reload };
}
