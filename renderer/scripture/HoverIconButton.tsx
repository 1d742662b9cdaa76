import type { ReactNode } from "react";
import { IconButton } from "../ui/icons";
import styles from "./HoverIconButton.module.css";

interface HoverIconButtonProps {
  /** The tooltip, and its name for screen readers. */
  label: string;
  onClick: () => void;
  tabIndex?: 0 | -1;
  /** An icon. */
  children: ReactNode;
}

/** A small button of a row, which shows it while the pointer or the focus is there. */
export function HoverIconButton({ label, children, ...attributes }: HoverIconButtonProps) {
  return (
    <IconButton
      className={`qm-icon-button ${styles.button}`}
      title={label}
      aria-label={label}
      {...attributes}
    >
      {children}
    </IconButton>
  );
}
