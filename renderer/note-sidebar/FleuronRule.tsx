import { Sign } from "../ui/Sign";
import styles from "./FleuronRule.module.css";

/** The line between two sections, with a fleuron at its middle. */
export function FleuronRule() {
  return (
    <div className={styles.rule}>
      <Sign kind="❦" />
    </div>
  );
}
