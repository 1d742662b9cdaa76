import { Sign } from "../ui/Sign";
import styles from "./EmptyMessage.module.css";

/** Says in one line why there is nothing to see. */
export function EmptyMessage({ children }: { children: string }) {
  return (
    <div className={styles.empty}>
      <Sign kind="❦" className={styles.fleuron} />
      <p>{children}</p>
    </div>
  );
}
