import styles from "./CutPath.module.css";

interface CutPathProps {
  path: string;
  className?: string;
}

/** A path on one line. One that is too long loses its beginning, which all notes have in common. */
export function CutPath({ path, className = "" }: CutPathProps) {
  return (
    <span className={`qm-one-line ${styles.path} ${className}`}>
      <bdi dir="ltr">{path}</bdi>
    </span>
  );
}
