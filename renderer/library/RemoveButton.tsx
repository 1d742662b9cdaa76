import { useSecondPress } from "../ui/useSecondPress";
import styles from "./RemoveButton.module.css";

interface RemoveButtonProps {
  /** "faint" stands back behind another button. */
  variant: "faint" | "prominent";
  tabIndex: 0 | -1;
  onRemove: () => void;
}

/** Removes something at the second press. */
export function RemoveButton({ variant, tabIndex, onRemove }: RemoveButtonProps) {
  const { isArmed, handlers } = useSecondPress(onRemove);
  return (
    <button
      type="button"
      className={styles.button}
      data-variant={variant}
      data-armed={isArmed || undefined}
      tabIndex={tabIndex}
      {...handlers}
    >
      {isArmed ? "Confirm?" : "Remove"}
    </button>
  );
}
