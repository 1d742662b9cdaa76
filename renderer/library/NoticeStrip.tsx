import { useEffect } from "react";
import styles from "./NoticeStrip.module.css";

/** What the dialog has to say of something that was done. A new object is a new notice. */
export interface Notice {
  message: string;
  variant: "info" | "error";
}

const SHOWN_MS = { info: 2600, error: 4200 };

interface NoticeStripProps {
  /** Stays to be read while the strip fades. */
  notice: Notice | null;
  isShown: boolean;
  onDismiss: () => void;
}

export function NoticeStrip({ notice, isShown, onDismiss }: NoticeStripProps) {
  useEffect(() => {
    if (!notice || !isShown) return;
    const timer = setTimeout(onDismiss, SHOWN_MS[notice.variant]);
    return () => clearTimeout(timer);
  }, [notice, isShown, onDismiss]);
  return (
    <div className={styles.place} role="status">
      <div
        className={styles.strip}
        data-shown={isShown || undefined}
        data-variant={notice?.variant}
      >
        <span className={styles.dot} />
        <span className={styles.message}>{notice?.message}</span>
        <button
          type="button"
          className={styles.dismiss}
          aria-label="Dismiss notification"
          onClick={onDismiss}
        >
          Dismiss
        </button>
      </div>
    </div>
  );
}
