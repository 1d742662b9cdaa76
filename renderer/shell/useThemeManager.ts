import { useCallback, useLayoutEffect } from "react";
import { useSettings } from "../stores/settings";

/** Keeps the page in the colours of the theme setting; `toggleTheme` changes between the two. */
export function useThemeManager() {
  const { settings, setSettings } = useSettings();
  const { theme } = settings;

  useLayoutEffect(() => {
    if (theme !== "system") {
      showTheme(theme);
      return;
    }
    const prefersLight = matchMedia("(prefers-color-scheme: light)");
    const followSystem = () => showTheme(prefersLight.matches ? "light" : "dark");
    followSystem();
    prefersLight.addEventListener("change", followSystem);
    return () => prefersLight.removeEventListener("change", followSystem);
  }, [theme]);

  const toggleTheme = useCallback(() => {
    const theme = document.documentElement.dataset.theme === "light" ? "dark" : "light";
    showTheme(theme);
    setSettings((current) => ({ ...current, theme }));
  }, [setSettings]);

  return { toggleTheme };
}

function showTheme(theme: "light" | "dark"): void {
  document.documentElement.dataset.theme = theme;
}
