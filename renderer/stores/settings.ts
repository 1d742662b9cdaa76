import { useCallback, useEffect, useSyncExternalStore } from "react";
import { type AppSettings, defaultSettings } from "../../shared/settings";
import { api } from "../api";
import { onLastWords } from "./last-words";
import { SettingsStore, type SettingsUpdate } from "./settings-store";

const defaults = defaultSettings();
// The page comes in the colours of the stored theme, before any setting can be read.
if (document.documentElement.dataset.theme === "light") defaults.theme = "light";

const store = new SettingsStore(api.settings, defaults);
onLastWords(store.finish);

/** Changes the newest settings, whatever others have changed since they were last drawn. */
export function changeSettings(change: (current: AppSettings) => AppSettings): void {
  store.change(change, store.getState().settings);
}

/** The settings, which all components share, and the ways to change them. */
export function useSettings() {
  const state = useSyncExternalStore(store.subscribe, store.getState);
  const { settings } = state;
  useEffect(() => {
    void store.loadFromDisk();
  }, []);

  // A whole record was made from the `settings` that came with the same `setSettings`.
  const setSettings = useCallback(
    (update: SettingsUpdate) => store.change(update, settings),
    [settings],
  );
  return { ...state, setSettings, flushSettings: store.flush, reloadSettings: store.reload };
}
