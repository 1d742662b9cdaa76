import { useLayoutEffect } from "react";
import { changeSetting, useSetting } from "../stores/settings";

/** Keeps the page in the colours of the theme setting; `toggleTheme` changes between the two. */
export function useThemeManager() {
  const theme = useSetting("theme");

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

  return { toggleTheme };
}

function toggleTheme(): void {
  const theme = document.documentElement.dataset.theme === "light" ? "dark" : "light";
  showTheme(theme);
  changeSetting("theme", theme);
}

function showTheme(theme: "light" | "dark"): void {
  document.documentElement.dataset.theme = theme;
}
