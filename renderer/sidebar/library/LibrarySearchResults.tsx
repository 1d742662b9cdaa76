import type { TabPath } from "../../../shared/workspace";
import type { SearchHit } from "../../notes/note-search";
import { VirtualList } from "../../ui/list/VirtualList";
import { CutPath } from "../CutPath";
import rowStyles from "../rows.module.css";
import styles from "./LibrarySearchResults.module.css";

const ROW_HEIGHT = 44;
const MAX_HEIGHT = 288;

interface LibrarySearchResultsProps {
  results: readonly SearchHit[];
  activePath: TabPath | null;
  onOpenFile: (path: TabPath) => void;
}

export function LibrarySearchResults({
  results,
  activePath,
  onOpenFile,
}: LibrarySearchResultsProps) {
  if (results.length === 0) return <p className={styles.none}>No library matches found</p>;
  return (
    <div style={{ height: Math.min(results.length * ROW_HEIGHT, MAX_HEIGHT) }}>
      <VirtualList
        label="Library matches"
        items={results}
        keyOf={pathOf}
        rowHeight={ROW_HEIGHT}
        renderRow={({ path, name }, tabIndex) => (
          <button
            type="button"
            className={`${rowStyles.row} ${rowStyles.barred} ${styles.result}`}
            style={{ height: ROW_HEIGHT }}
            aria-current={path === activePath || undefined}
            tabIndex={tabIndex}
            onClick={() => onOpenFile(path)}
          >
            <span className={styles.name}>{name}</span>
            <CutPath path={path} className={styles.path} />
          </button>
        )}
      />
    </div>
  );
}

const pathOf = ({ path }: SearchHit) => path;
