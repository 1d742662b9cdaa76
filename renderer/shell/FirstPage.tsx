import { LineIcon } from "../ui/icons";
import { Logo } from "../ui/Logo";
import styles from "./FirstPage.module.css";

interface FirstPageProps {
  version: string;
  onToggleTheme: () => void;
}

/** What the window shows before a study is open. */
export function FirstPage({ version, onToggleTheme }: FirstPageProps) {
  return (
    <main className={styles.page}>
      <Logo size={96} />
      <h1 className={styles.name}>Quillmarsh</h1>
      <p className={styles.version}>Version {version}</p>
      <button type="button" className="qm-button" onClick={onToggleTheme}>
        <span className={`qm-in-dark ${styles.theme}`}>
          <LineIcon lineWidth={2}>
            <circle cx="12" cy="12" r="4" />
            <path d="M12 2.5v2M12 19.5v2M2.5 12h2M19.5 12h2M5.3 5.3l1.4 1.4M17.3 17.3l1.4 1.4M5.3 18.7l1.4-1.4M17.3 6.7l1.4-1.4" />
          </LineIcon>
          Switch to light theme
        </span>
        <span className={`qm-in-light ${styles.theme}`}>
          <LineIcon lineWidth={2}>
            <path d="M20 14.2A8.25 8.25 0 1 1 9.8 4a6.5 6.5 0 0 0 10.2 10.2z" />
          </LineIcon>
          Switch to dark theme
        </span>
      </button>
    </main>
  );
}
