import { useEffect, useRef, useState } from "react";
import { basename } from "../../shared/paths";
import type { SnapshotFileSummary, SnapshotSummary } from "../../shared/recovery";
import { api } from "../api";
import { CloseButton } from "../dialogs/CloseButton";
import { Modal } from "../dialogs/Modal";
import { errorText } from "../ui/error-text";
import { ChevronLeftIcon, ChevronRightIcon } from "../ui/icons";
import { pushToast } from "../ui/toasts";
import styles from "./RecoverySnapshotsPanel.module.css";
import { RestoreQuestion, SaveAsNewDialog } from "./snapshot-dialogs";
import { formatTimestamp, relativeTime } from "./snapshot-times";

interface RecoverySnapshotsPanelProps {
  open: boolean;
  onClose: () => void;
  /** The open study's folder. */
  vaultRoot: string | null;
  /** The active note, from the study's folder. The browser begins with it. */
  currentFilePath: string | null;
  /** Resolves when all that was typed is written: a restore keeps what the file says, nothing else. */
  onFlushSave: () => Promise<void>;
}

/** Shows the earlier texts of notes. One can be put back into its note, or saved beside it. */
export function RecoverySnapshotsPanel({ open, onClose, ...props }: RecoverySnapshotsPanelProps) {
  return (
    <Modal
      open={open}
      onClose={onClose}
      ariaLabel="Recover snapshots"
      align="center"
      isDark
      autoFocus
    >
      {/* Another active note is shown in place of the one before. */}
      <SnapshotBrowser key={props.currentFilePath} onClose={onClose} {...props} />
    </Modal>
  );
}

function SnapshotBrowser({
  onClose,
  vaultRoot,
  currentFilePath,
  onFlushSave,
}: Omit<RecoverySnapshotsPanelProps, "open">) {
  const [notePath, setNotePath] = useState(vaultRoot && currentFilePath);
  const bodyRef = useRef<HTMLDivElement>(null);
  const title = notePath === null ? "All files with snapshots" : basename(notePath);

  function show(path: string | null) {
    setNotePath(path);
    bodyRef.current?.focus({ preventScroll: true }); // the pressed button is about to go
  }

  return (
    <div className={styles.browser}>
      <header className={styles.header}>
        {notePath !== null && (
          <button
            type="button"
            className={styles.back}
            aria-label="Back to file list"
            onClick={() => show(null)}
          >
            <ChevronLeftIcon size={16} /> Back
          </button>
        )}
        <h2 className={`qm-one-line ${styles.title}`}>{title}</h2>
        <CloseButton
          label="Close recovery panel"
          tip="Close recovery panel (Esc)"
          onClose={onClose}
        />
      </header>
      <div ref={bodyRef} className={styles.body} tabIndex={-1}>
        {vaultRoot === null ? (
          <p className={styles.message}>Open a study first to see its snapshots.</p>
        ) : notePath === null ? (
          <FileList vaultRoot={vaultRoot} onSelect={show} />
        ) : (
          <SnapshotList key={notePath} {...{ vaultRoot, notePath, onFlushSave }} />
        )}
      </div>
      <footer className={styles.footer}>
        <p>Snapshots are stored per device and kept for 7 days.</p>
        <button type="button" className="qm-button" onClick={onClose}>
          Close
        </button>
      </footer>
    </div>
  );
}

interface FileListProps {
  vaultRoot: string;
  onSelect: (notePath: string) => void;
}

function FileList({ vaultRoot, onSelect }: FileListProps) {
  const { list } = useList(() => api.recovery.listFilesWithSnapshots(vaultRoot));
  if (list === "loading") return <p className={styles.message}>Loading files…</p>;
  if (list?.length === 0) {
    return (
      <p className={styles.message}>
        No snapshots yet. Edits are snapshotted every 5 minutes per file.
      </p>
    );
  }
  return list?.map((file) => (
    <FileRow key={file.relativePath} file={file} onClick={() => onSelect(file.relativePath)} />
  ));
}

function FileRow({ file, onClick }: { file: SnapshotFileSummary; onClick: () => void }) {
  const { relativePath, snapshotCount, latestTs } = file;
  const [age] = useState(() => relativeTime(latestTs)); // it stands still while it shows
  return (
    <button type="button" className={styles.file} onClick={onClick}>
      <span className="qm-one-line">{relativePath}</span>
      <span className={styles.summary}>
        {snapshotCount} {snapshotCount === 1 ? "snapshot" : "snapshots"} · latest {age}
      </span>
      <ChevronRightIcon size={16} />
    </button>
  );
}

interface SnapshotListProps {
  vaultRoot: string;
  notePath: string;
  onFlushSave: () => Promise<void>;
}

function SnapshotList({ vaultRoot, notePath, onFlushSave }: SnapshotListProps) {
  const { list, reload } = useList(() => api.recovery.listForFile(vaultRoot, notePath));
  const [restored, setRestored] = useState<SnapshotSummary | null>(null);
  const [saved, setSaved] = useState<SnapshotSummary | null>(null);

  async function restore(snapshot: SnapshotSummary) {
    await onFlushSave();
    const { ok, error } = await api.recovery.restore(vaultRoot, notePath, snapshot.ts);
    if (!ok) throw new Error(error || "Failed to restore snapshot");
    pushToast({ kind: "success", message: `Restored ${basename(notePath)}` });
    void reload();
  }

  async function saveAsNew(snapshot: SnapshotSummary, name: string) {
    const answer = await api.recovery.saveAsNew(vaultRoot, notePath, snapshot.ts, name);
    if (!answer.ok) throw new Error(answer.error || "Failed to save snapshot");
    pushToast({ kind: "success", message: `Saved as ${basename(answer.path ?? name)}` });
  }

  if (list === "loading") return <p className={styles.message}>Loading snapshots…</p>;
  if (list?.length === 0) return <p className={styles.message}>No snapshots yet for this file.</p>;
  return (
    <>
      {list?.map((snapshot) => (
        <SnapshotRow
          key={snapshot.ts}
          snapshot={snapshot}
          onRestore={() => setRestored(snapshot)}
          onSaveAsNew={() => setSaved(snapshot)}
        />
      ))}
      {restored && (
        <RestoreQuestion
          notePath={notePath}
          onRestore={() => restore(restored)}
          onClose={() => setRestored((asked) => (asked === restored ? null : asked))}
        />
      )}
      {saved && (
        <SaveAsNewDialog
          notePath={notePath}
          ts={saved.ts}
          onSave={(name) => saveAsNew(saved, name)}
          onClose={() => setSaved((asked) => (asked === saved ? null : asked))}
        />
      )}
    </>
  );
}

interface SnapshotRowProps {
  snapshot: SnapshotSummary;
  onRestore: () => void;
  onSaveAsNew: () => void;
}

function SnapshotRow({ snapshot, onRestore, onSaveAsNew }: SnapshotRowProps) {
  const { ts, preview, byteSize } = snapshot;
  const [age] = useState(() => relativeTime(ts));
  return (
    <div className={styles.snapshot}>
      <p className={styles.age}>
        {age}{" "}
        <time dateTime={ts} title={ts}>
          {formatTimestamp(ts)}
        </time>
      </p>
      <p className={`qm-one-line ${styles.preview}`} dir="auto">
        {preview || <i>(empty)</i>}
      </p>
      <p className={styles.summary}>{(byteSize / 1024).toFixed(1)} KB</p>
      <div className={styles.actions}>
        <button type="button" className={styles.action} onClick={onRestore}>
          Restore
        </button>
        <button type="button" className={styles.action} onClick={onSaveAsNew}>
          Save as new…
        </button>
      </div>
    </div>
  );
}

/**
 * Asks for a list now and whenever `reload` is called. It stays while it is asked for again; `null`
 * when the first question has failed.
 */
function useList<Item>(ask: () => Promise<Item[]>) {
  const [list, setList] = useState<Item[] | "loading" | null>("loading");
  const reload = () =>
    ask().then(setList, (error) => {
      pushToast({ kind: "error", message: `Failed to list snapshots: ${errorText(error)}` });
      setList((list) => (list === "loading" ? null : list));
    });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another note's list is another component
  useEffect(() => void reload(), []);
  return { list, reload };
}
