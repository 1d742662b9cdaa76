import type { ReactNode } from "react";
import { CaretRightIcon } from "../ui/icons";
import styles from "./SectionHeader.module.css";

interface SectionHeaderProps {
  title: string;
  isOpen: boolean;
  onToggle: () => void;
  /** Stands at the right. */
  children: ReactNode;
}

/** The title of a section, which a click opens and closes. */
export function SectionHeader({ title, isOpen, onToggle, children }: SectionHeaderProps) {
  return (
    <button type="button" className={styles.header} aria-expanded={isOpen} onClick={onToggle}>
      <CaretRightIcon className={styles.chevron} />
      <span className={`qm-label ${styles.title}`}>{title}</span>
      {children}
    </button>
  );
}
