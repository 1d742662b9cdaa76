// Runs before the first picture. The page arrives with the stored theme, which may be "system".
(() => {
  const page = document.documentElement;
  const stored = page.dataset.theme;
  const isLight =
    stored === "light" ||
    (stored === "system" && matchMedia("(prefers-color-scheme: light)").matches);
  page.dataset.theme = isLight ? "light" : "dark";
  if (/Mac/.test(navigator.platform)) page.dataset.system = "mac";
})();
