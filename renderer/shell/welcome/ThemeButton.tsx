import { IconButton } from "../../ui/icons";
import { MoonIcon, SunIcon } from "../../ui/ThemeIcons";

interface ThemeButtonProps {
  onClick: () => void;
}

/** Names the theme that the window does not have now, also before the settings are read. */
export function ThemeButton({ onClick }: ThemeButtonProps) {
  const [toLight, toDark] = ["Switch to light theme", "Switch to dark theme"];
  return (
    <IconButton onClick={onClick}>
      <span className="qm-in-dark" role="img" aria-label={toLight} title={toLight}>
        <SunIcon />
      </span>
      <span className="qm-in-light" role="img" aria-label={toDark} title={toDark}>
        <MoonIcon />
      </span>
    </IconButton>
  );
}
