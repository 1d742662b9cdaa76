import styles from "./Sign.module.css";

const DRAWINGS = {
  "→": styles.arrow,
  "←": styles.backArrow,
  "❦": styles.fleuron,
  "❧": styles.turnedFleuron,
  "✦": styles.star,
  "☩": styles.crutchedCross,
  "◐": styles.halfMoon,
  "✢": styles.petals,
  "✜": styles.openCross,
  "✎": styles.pencil,
  "❖": styles.diamonds,
  "❞": styles.quote,
};

interface SignProps {
  kind: keyof typeof DRAWINGS;
  className?: string;
  isPulsing?: boolean;
}

/** A sign that the program's typefaces lack: drawn, so that it looks the same on every machine. */
export function Sign({ kind, className = "", isPulsing = false }: SignProps) {
  const motion = isPulsing ? styles.pulsing : "";
  return (
    <span aria-hidden="true" className={`${styles.sign} ${DRAWINGS[kind]} ${motion} ${className}`}>
      {kind}
    </span>
  );
}

/** Any ornament: drawn where it has to be, else in the typeface of the text around it. */
export function Ornament({ character }: { character: string }) {
  if (character in DRAWINGS) return <Sign kind={character as SignProps["kind"]} />;
  return <span aria-hidden="true">{character}</span>;
}
