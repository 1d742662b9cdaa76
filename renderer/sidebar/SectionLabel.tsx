import styles from "./SectionLabel.module.css";

interface SectionLabelProps {
  children: string;
}

/** The title of a part of a panel. */
export function SectionLabel({ children }: SectionLabelProps) {
  return <h3 className={`qm-label ${styles.label}`}>{children}</h3>;
}
