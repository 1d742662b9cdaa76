import { IconButton, MoonIcon, SunIcon } from "../../ui/icons";

interface ThemeButtonProps {
  onClick: () => void;
}

/** Names the theme that the window does not have now, also before the settings are read. */
export function ThemeButton({ onClick }: ThemeButtonProps) {
  const [toLight, toDark] = ["Switch to light theme", "Switch to dark theme"];
  return (
    <IconButton onClick={onClick}>
      <span className="qm-in-dark" role="img" aria-label={toLight} title={toLight}>
        <SunIcon size={18} />
      </span>
      <span className="qm-in-light" role="img" aria-label={toDark} title={toDark}>
        <MoonIcon size={18} />
      </span>
    </IconButton>
  );
}
