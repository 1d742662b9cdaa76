/*
 * Renders a static page with the version, the build kind and a closing note on how notes are
 * stored; it takes no props and holds no state.
 */
import { APP_VERSION } from "../ui/version";
import styles from "./AboutPane.module.css";

/**
 * The keys double as visible labels and React keys, and are listed in the order written here.
 */
const FACTS = { Version: APP_VERSION, Build: "desktop" };

/** What the program is, and which version runs. */
export function AboutPane() {
  return (
    <div className={styles.about}>
      <p className="qm-label">Version {APP_VERSION}</p>
      <h2 className={styles.name}>Quillmarsh</h2>
      <p className={styles.tagline}>A desktop workspace for studying the Bible.</p>
      <dl className={styles.facts}>
        {Object.entries(FACTS).map(([label, value]) => (
          <div key={label}>
            <dt className="qm-label">{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <p className={styles.closing}>
        Your vault is a plain folder of markdown files. Quillmarsh reads and writes your notes as
        ordinary Markdown, so your study remains your own.
      </p>
    </div>
  );
}
