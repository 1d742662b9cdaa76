import { useSetting } from "../../stores/settings";
import { IconButton } from "../../ui/icons";
import { MoonIcon, SunIcon } from "../../ui/ThemeIcons";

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
      {isLight ? <MoonIcon /> : <SunIcon />}
    </IconButton>
  );
}
