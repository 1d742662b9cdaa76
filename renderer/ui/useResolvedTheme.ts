import { useSyncExternalStore } from "react";

/** The theme that the window shows: "light", or "dark" for everything else. */
export function useResolvedTheme(): "light" | "dark" {
  return useSyncExternalStore(followThemeMark, readTheme);
}

/** @public For what is drawn without React; see `followThemeMark` for its changes. */
export function readTheme(): "light" | "dark" {
  return document.documentElement.dataset.theme === "light" ? "light" : "dark";
}

/**
 * Calls back whenever the page is marked with another theme, until the returned function is called.
 */
export function followThemeMark(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ["data-theme"] });
  return () => observer.disconnect();
}
