import { memo, useMemo } from "react";
import type { LinkRef } from "../../shared/links/records";
import type { TabPath } from "../../shared/workspace";
import { api } from "../api";
import { canNameNote } from "../notes/note-names";
import { tryWithToast } from "../ui/toasts";
import { isBiblePath, tabLabel } from "../workspace/tab-paths";
import { EmptyMessage } from "./EmptyMessage";
import { groupByPath, groupLinks, type LinkGroup } from "./note-links";
import { RowBlocks } from "./RowBlocks";
import styles from "./Rows.module.css";
import { type LinkContext, useOutgoingLinks } from "./useOutgoingLinks";

interface BacklinksListProps {
  backlinks: LinkRef[];
  onOpenFile: (path: TabPath) => void;
}

/** The notes and canvases that link to the open note. */
export const BacklinksList = memo(function BacklinksList({
  backlinks,
  onOpenFile,
}: BacklinksListProps) {
  return (
    <RowBlocks>
      {groupByPath(backlinks, "sourcePath").map((group) => (
        <FileRow key={group[0]} group={group} onOpenFile={onOpenFile} />
      ))}
    </RowBlocks>
  );
});

interface OutgoingLinksPanelProps extends LinkContext {
  activePath: TabPath | null;
  onOpenFile: (path: TabPath) => void;
  /** Makes the note that a link leads to. */
  onCreateNote?: (target: string) => void;
}

/** Where the links of the open note lead, and those that lead nowhere yet. */
export const OutgoingLinksPanel = memo(function OutgoingLinksPanel({
  activePath,
  onOpenFile,
  onCreateNote,
  ...context
}: OutgoingLinksPanelProps) {
  const { links, files } = useOutgoingLinks(activePath, context);
  const { resolved, unresolved } = useMemo(() => groupLinks(links), [links]);
  const areVersesKnown = context.books.length > 0;
  function open(path: string): void {
    if (files.has(path)) void tryWithToast(() => api.study.openInDefaultApp(path));
    else onOpenFile(path);
  }
  if (activePath === null) {
    return <EmptyMessage>Open a note to see its outgoing links.</EmptyMessage>;
  }
  if (links.length === 0) return <EmptyMessage>This note has no links yet.</EmptyMessage>;

  return (
    <>
      {resolved.length > 0 && <h3 className={`qm-label ${styles.heading}`}>Resolved</h3>}
      <RowBlocks>
        {resolved.map((group) => (
          <FileRow key={group[0]} group={group} onOpenFile={open} />
        ))}
      </RowBlocks>
      {unresolved.length > 0 && <h3 className={`qm-label ${styles.heading}`}>Unresolved</h3>}
      <RowBlocks>
        {unresolved.map(({ target, alias }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a note may hold the same link twice
          <div key={i} className={styles.missing} title={target}>
            <span className={`qm-one-line ${styles.name}`}>
              <bdi>{alias ?? target}</bdi>
            </span>
            {onCreateNote && areVersesKnown && canNameNote(target) && (
              <button
                type="button"
                className={`qm-label ${styles.create}`}
                aria-label={`Create ${target}`}
                onClick={() => onCreateNote(target)}
              >
                Create
              </button>
            )}
          </div>
        ))}
      </RowBlocks>
    </>
  );
});

interface FileRowProps {
  group: LinkGroup;
  onOpenFile: (path: TabPath) => void;
}

function FileRow({ group: [path, links], onOpenFile }: FileRowProps) {
  const name = tabLabel(path);
  const title = isBiblePath(path) ? name : path;
  return (
    <button type="button" className={styles.row} title={title} onClick={() => onOpenFile(path)}>
      <span className={`qm-one-line ${styles.name}`}>
        <bdi>{name}</bdi>
      </span>
      {links.length > 1 && <span className={styles.count}>{links.length}</span>}
    </button>
  );
}
