import darkLogo from "../../resources/logo-dark.svg";
import lightLogo from "../../resources/logo-light.svg";

interface LogoProps {
  /** Width and height in px. */
  size?: number;
  className?: string;
}

/** The program's logo in the colours of the theme. */
export function Logo({ size = 56, className = "" }: LogoProps) {
  const look = { width: size, height: size, draggable: false };
  return (
    <>
      <img {...look} className={`qm-in-dark ${className}`} src={darkLogo} alt="Quillmarsh" />
      <img {...look} className={`qm-in-light ${className}`} src={lightLogo} alt="Quillmarsh" />
    </>
  );
}
