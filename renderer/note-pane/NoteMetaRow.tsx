import styles from "./NoteMetaRow.module.css";
import { formatCreated, type NoteMeta } from "./note-meta";

/** Type, topics and date of a note, below its title. One that has none of them has no row. */
export function NoteMetaRow({ type, topics, created }: NoteMeta) {
  if (!type && topics.length === 0 && !created) return null;
  return (
    <div className={styles.row}>
      {type && <span className={styles.type}>{type}</span>}
      {topics.map((topic) => (
        <span key={topic} className={styles.topic}>
          {topic}
        </span>
      ))}
      {created && <span className={styles.created}>{formatCreated(created)}</span>}
    </div>
  );
}
