import { useSetting } from "../../stores/settings";
import { IconButton, MoonIcon, SunIcon } from "../../ui/icons";

interface ThemeToggleProps {
  onToggle: () => void;
}

/** Changes between light and dark. Who follows the system is offered the light theme. */
export function ThemeToggle({ onToggle }: ThemeToggleProps) {
  const isLight = useSetting("theme") === "light";
  return (
    <IconButton
      title={isLight ? "Switch to dark theme" : "Switch to light theme"}
      aria-label="Toggle theme"
      onClick={onToggle}
    >
      {isLight ? <MoonIcon size={18} /> : <SunIcon size={18} />}
    </IconButton>
  );
}
