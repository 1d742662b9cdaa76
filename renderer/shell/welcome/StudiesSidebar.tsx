import { type MouseEvent, useEffect, useRef } from "react";
import { basename } from "../../../shared/paths";
import type { RecentStudy } from "../../../shared/study";
import { Sign } from "../../ui/Sign";
import styles from "./StudiesSidebar.module.css";
import { formatLastOpened, tildefy } from "./study-texts";

interface StudiesSidebarProps {
  isOpen: boolean;
  onClose: () => void;
  recents: RecentStudy[];
  onOpenRecent: (path: string) => void;
  onRemoveRecent: (path: string) => void;
  onPickFolder: () => void;
  busy: boolean;
}

/** The drawer of recent studies. It lies over the screen, which can't be used meanwhile. */
export function StudiesSidebar({
  isOpen,
  onClose,
  recents,
  onOpenRecent,
  onRemoveRecent,
  onPickFolder,
  busy,
}: StudiesSidebarProps) {
  const drawer = useRef<HTMLElement>(null);
  const isEmpty = recents.length === 0;

  useEffect(() => {
    if (!isOpen) return;
    const first = isEmpty ? `.${styles.browse}` : "li button";
    drawer.current?.querySelector<HTMLElement>(first)?.focus({ preventScroll: true });
  }, [isOpen, isEmpty]);

  return (
    <div className={styles.layer} inert={!isOpen}>
      <button
        type="button"
        className={styles.dim}
        aria-label="Close studies panel"
        tabIndex={-1} // the keyboard has the other one, and Escape
        onClick={onClose}
      />
      <section ref={drawer} className={styles.drawer} aria-label="Studies">
        <header className={styles.header}>
          <h2>Studies</h2>
          <hr />
          <span>{twoDigits(recents.length)}</span>
          <button
            type="button"
            className={styles.cross}
            aria-label="Close studies panel"
            title="Close (Esc)"
            onClick={onClose}
          >
            ×
          </button>
        </header>
        <BrowseButton busy={busy} onClick={onPickFolder} />
        {isEmpty ? (
          <EmptyStudies />
        ) : (
          <ol className={styles.studies}>
            {recents.map((study, i) => (
              <SidebarRow
                key={study.path}
                number={i + 1}
                study={study}
                onOpen={() => onOpenRecent(study.path)}
                onRemove={() => onRemoveRecent(study.path)}
              />
            ))}
          </ol>
        )}
        <SidebarFleuron />
      </section>
    </div>
  );
}

function BrowseButton({ busy, onClick }: { busy: boolean; onClick: () => void }) {
  return (
    <button type="button" className={styles.browse} disabled={busy} onClick={onClick}>
      <span className={styles.plus}>+</span>
      <span className={styles.browseTitle}>Open a folder</span>
      <span className={styles.browseHint}>Choose from your files</span>
      <Sign kind="→" className={styles.arrow} isPulsing={busy} />
    </button>
  );
}

interface SidebarRowProps {
  /** Counted from 1. */
  number: number;
  study: RecentStudy;
  onOpen: () => void;
  onRemove: () => void;
}

function SidebarRow({ number, study, onOpen, onRemove }: SidebarRowProps) {
  const { path, missing, lastOpenedAt } = study;
  const name = /[^\\/]/.test(path) ? basename(path) : study.name;
  return (
    <li className={styles.row}>
      <button
        type="button"
        className={`${styles.study} ${missing ? styles.isMissing : ""}`}
        title={missing ? "Folder not found on disk" : path}
        onClick={onOpen}
      >
        <span className={styles.number}>{twoDigits(number)}</span>
        <span className={`qm-one-line ${styles.name}`}>
          <bdi>{name}</bdi>
        </span>
        <span className={`qm-one-line ${styles.path}`}>{tildefy(path)}</span>
        <span className={styles.time}>
          {missing ? "not found" : formatLastOpened(lastOpenedAt)}
        </span>
      </button>
      <button
        type="button"
        className={styles.cross}
        aria-label={`Remove ${name} from list`}
        title="Remove from list"
        onClick={(event) => {
          focusNeighbour(event);
          onRemove();
        }}
      >
        ×
      </button>
    </li>
  );
}

function EmptyStudies() {
  return (
    <div className={styles.empty}>
      <Sign kind="❦" className={styles.fleuron} />
      <p>Your studies will gather here</p>
      <p>as you open them.</p>
    </div>
  );
}

function SidebarFleuron() {
  return (
    <footer className={styles.footer}>
      <Sign kind="❦" />
    </footer>
  );
}

function twoDigits(number: number): string {
  return String(number).padStart(2, "0");
}

/** Keeps the keyboard in the list when the row under it goes. */
function focusNeighbour({ currentTarget }: MouseEvent): void {
  const row = currentTarget.parentElement;
  const neighbour = row?.nextElementSibling ?? row?.previousElementSibling;
  (neighbour?.lastElementChild as HTMLElement | null | undefined)?.focus();
}
