import styles from "./DropRule.module.css";
import type { DropPlace } from "./useReorderable";

interface DropRuleProps {
  position: DropPlace["position"];
}

/** Shows above or below a row where a dragged one would go. The row gives it a place to stand in. */
export function DropRule({ position }: DropRuleProps) {
  return <span className={styles.rule} data-position={position} aria-hidden="true" />;
}
