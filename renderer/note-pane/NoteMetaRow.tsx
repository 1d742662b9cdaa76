import type { Direction } from "../notes/text-direction";
import styles from "./NoteMetaRow.module.css";
import { formatCreated, type NoteMeta } from "./note-meta";

interface NoteMetaRowProps extends NoteMeta {
  /** Which way the title above runs. */
  dir: Direction | null;
}

/** Type, topics and date of a note, below its title. One that has none of them has no row. */
export function NoteMetaRow({ type, topics, created, dir }: NoteMetaRowProps) {
  if (!type && topics.length === 0 && !created) return null;
  return (
    <div className={styles.row} dir={dir ?? undefined}>
      {type && <span className={styles.type}>{type}</span>}
      {topics.map((topic) => (
        <span key={topic} className={styles.topic}>
          <bdi>{topic}</bdi>
        </span>
      ))}
      {created && <span className={styles.created}>{formatCreated(created)}</span>}
    </div>
  );
}
