import styles from "./Sign.module.css";

interface SignProps {
  kind: "→" | "❦";
  className?: string;
  isPulsing?: boolean;
}

/** A sign that the program's typefaces lack: drawn, so that it looks the same on every machine. */
export function Sign({ kind, className = "", isPulsing = false }: SignProps) {
  const drawing = kind === "→" ? styles.arrow : styles.fleuron;
  const motion = isPulsing ? styles.pulsing : "";
  return (
    <span aria-hidden="true" className={`${styles.sign} ${drawing} ${motion} ${className}`}>
      {kind}
    </span>
  );
}
