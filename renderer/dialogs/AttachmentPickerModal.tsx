import { useEffect, useMemo, useState } from "react";
import type { AttachmentKind, StudyAttachment } from "../../shared/study";
import { api } from "../api";
import { resolveAttachmentUrl } from "../media/embeds";
import { pageAddress } from "../media/page-address";
import { errorText } from "../ui/error-text";
import { formatBytes } from "../ui/format-bytes";
import { PlusIcon } from "../ui/icons";
import { pushToast } from "../ui/toasts";
import { FilePicker } from "./FilePicker";
import styles from "./FilePicker.module.css";
import { folderOf, prepareEntries, type RankedEntry, rankEntries } from "./fuzzy-match";

const TITLES: Record<AttachmentKind | "any", string> = {
  image: "Embed image",
  pdf: "Embed PDF",
  audio: "Embed audio",
  video: "Embed video",
  any: "Embed attachment",
};

const GLYPHS: Record<AttachmentKind, string> = { image: "◇", pdf: "¶", audio: "♪", video: "▶" };

type AttachmentRow =
  | ({ kind: "attachment" } & RankedEntry<StudyAttachment>)
  /** Brings a new file in from the disk. */
  | { kind: "browse" };

interface AttachmentPickerModalProps {
  /** Stays the same, as does the study. */
  kind: AttachmentKind | "any";
  studyPath: string;
  onPickExisting: (attachment: StudyAttachment) => void;
  onBrowseDisk: () => void;
  onCancel: () => void;
}

/** Asks for a file to embed: one that the study holds, or a new one. */
export function AttachmentPickerModal(props: AttachmentPickerModalProps) {
  const { kind, studyPath, onPickExisting, onBrowseDisk, onCancel } = props;
  const attachments = useAttachments(studyPath, kind);
  const isLoading = attachments === null;
  const [query, setQuery] = useState("");
  const entries = useMemo(
    () =>
      prepareEntries(attachments ?? [], ({ name, relPath }) => ({
        label: name,
        folder: folderOf(relPath, /\//),
      })),
    [attachments],
  );
  const rows = useMemo(
    (): AttachmentRow[] => [
      ...rankEntries(entries, query).map((entry) => ({ kind: "attachment" as const, ...entry })),
      { kind: "browse" },
    ],
    [entries, query],
  );
  const foundCount = rows.length - 1;
  const placeholder = isLoading
    ? "Scanning vault…"
    : foundCount === 0
      ? "No matching files in vault — import instead"
      : "Search vault attachments…";

  return (
    <FilePicker
      title={TITLES[kind]}
      width={600}
      placeholder={placeholder}
      query={query}
      onChangeQuery={setQuery}
      listLabel="Attachments"
      rows={rows}
      getKey={rowKey}
      renderRow={(row) => <RowContent row={row} studyPath={studyPath} />}
      picking="embed"
      count={isLoading ? "scanning…" : `${foundCount} in vault`}
      onPick={(row) => (row.kind === "browse" ? onBrowseDisk() : onPickExisting(row.entry))}
      onCancel={onCancel}
    />
  );
}

/** What the study holds, the newest first; `null` while it is still being looked through. */
function useAttachments(studyPath: string, kind: AttachmentKind | "any") {
  const [attachments, setAttachments] = useState<readonly StudyAttachment[] | null>(null);
  useEffect(() => {
    api.study.listAttachments(studyPath, kind).then(setAttachments, (error) => {
      console.error("[App.list-attachments]", error);
      pushToast({ kind: "error", message: `Could not scan vault: ${errorText(error)}` });
      setAttachments([]);
    });
  }, [studyPath, kind]);
  return attachments;
}

function rowKey(row: AttachmentRow): string {
  return row.kind === "attachment" ? `a:${row.entry.relPath}` : "b:";
}

function RowContent({ row, studyPath }: { row: AttachmentRow; studyPath: string }) {
  if (row.kind === "browse") {
    return (
      <>
        <span className={styles.glyph} data-large aria-hidden="true">
          <PlusIcon size={14} />
        </span>
        <span className={styles.text}>
          <span className={`qm-one-line ${styles.label}`}>Browse disk…</span>
          <span className={`qm-one-line ${styles.hint}`}>Copies a new file into the vault.</span>
        </span>
      </>
    );
  }
  const { entry, label, folder } = row;
  return (
    <>
      <span className={styles.glyph} data-large aria-hidden="true">
        {entry.kind === "image" ? (
          <ImageThumb relPath={entry.relPath} studyPath={studyPath} />
        ) : (
          GLYPHS[entry.kind]
        )}
      </span>
      <span className={styles.text}>
        <span className={`qm-one-line ${styles.label}`}>{label}</span>
        <span className={styles.place}>
          <span className="qm-one-line">{folder || <em>vault root</em>}</span>
          <span className={styles.size}>· {formatBytes(entry.sizeBytes)}</span>
        </span>
      </span>
    </>
  );
}

function ImageThumb({ relPath, studyPath }: { relPath: string; studyPath: string }) {
  const [hasFailed, setHasFailed] = useState(false);
  const url = useMemo(() => resolveAttachmentUrl(relPath, studyPath), [relPath, studyPath]);
  if (url === null || hasFailed) return GLYPHS.image;
  return (
    <img
      className={styles.thumb}
      src={pageAddress(url)}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      onError={() => setHasFailed(true)}
    />
  );
}
