import { useEffect, useRef, useState } from "react";
import { IconButton, LineIcon } from "../../ui/icons";
import styles from "./UpdateBadgeButton.module.css";

interface UpdateBadgeButtonProps {
  /** Of the update that waits; without one nothing is drawn. */
  downloadedVersion: string | null;
  /** Ends the program and starts the new one. */
  onRestart: () => void;
}

/** Tells quietly that an update is ready, and offers to restart into it. */
export function UpdateBadgeButton({ downloadedVersion, onRestart }: UpdateBadgeButtonProps) {
  const [isOpen, setIsOpen] = useState(false);
  const badgeRef = useRef<HTMLDivElement>(null);
  const close = () => setIsOpen(false);
  if (!downloadedVersion) return null;
  return (
    <div ref={badgeRef} className={styles.badge}>
      <IconButton
        title={`Update ${downloadedVersion} ready — installs when you quit`}
        aria-label="Update available"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <LineIcon size={18}>
          <path d="M12 4v11M7.2 10.4 12 15.2l4.8-4.8M5 19.5h14" />
        </LineIcon>
        <span className={styles.dot} />
      </IconButton>
      {isOpen && (
        <div className={styles.popover} role="dialog" aria-label="Update ready">
          <ClosedFromOutside badge={badgeRef.current} onClose={close} />
          <p className={styles.title}>Update {downloadedVersion} ready</p>
          <p className={styles.text}>
            It will install automatically the next time you quit Quillmarsh.
          </p>
          <button
            type="button"
            className={styles.restart}
            onClick={() => {
              close();
              onRestart();
            }}
          >
            Restart now to install
          </button>
        </div>
      )}
    </div>
  );
}

/** The popover is no dialog that takes all keys: it hears Escape, and a press elsewhere. */
function ClosedFromOutside({ badge, onClose }: { badge: HTMLElement | null; onClose: () => void }) {
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    // After the window's listeners: a dialog above takes its Escape for itself.
    document.addEventListener(
      "keydown",
      (event) => {
        if (event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        if (badge?.contains(document.activeElement)) badge.querySelector("button")?.focus();
        onClose();
      },
      options,
    );
    document.addEventListener(
      "mousedown",
      ({ target }) => {
        if (!badge?.contains(target as Node)) onClose();
      },
      options,
    );
    return () => listening.abort();
  });
  return null;
}
