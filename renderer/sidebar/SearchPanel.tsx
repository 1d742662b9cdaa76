import { memo, useEffect, useMemo, useRef, useState } from "react";
import type { TabPath } from "../../shared/workspace";
import type { NoteSearchIndex, SearchHit } from "../notes/note-search";
import { useStore } from "../stores/store";
import { VirtualList } from "../ui/list/VirtualList";
import { SearchField } from "../ui/SearchField";
import { CutPath } from "./CutPath";
import { findNotes } from "./find-notes";
import styles from "./SearchPanel.module.css";
import { searchRequest } from "./search-request";
import { useSettledQuery } from "./useSettledQuery";

const MOST_RESULTS = 100;

interface SearchPanelProps {
  /** `null` while it is built. */
  index: NoteSearchIndex | null;
  /** Whether the panel can be seen. Whenever it comes into view, its field takes the keyboard. */
  isShown: boolean;
  onOpenResult: (path: TabPath) => void;
}

/** Finds notes by their words. */
export const SearchPanel = memo(function SearchPanel({
  index,
  isShown,
  onOpenResult,
}: SearchPanelProps) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (isShown) field.current?.focus();
  }, [isShown]);
  const [query, setQuery] = useState("");
  const request = useStore(searchRequest);
  useEffect(() => {
    if (!request) return;
    field.current?.focus();
    if (request.words !== undefined) setQuery(request.words);
    searchRequest.setState(null); // or the panel would take it again when it is shown anew
  }, [request]);
  const wanted = useSettledQuery(query).trim();
  return (
    <section className={styles.panel}>
      <div className={styles.field}>
        <SearchField ref={field} label="Search notes…" query={query} onChange={setQuery} />
      </div>
      <div className={styles.results}>
        <Results index={index} query={wanted} onOpen={onOpenResult} />
      </div>
    </section>
  );
});

interface ResultsProps {
  index: NoteSearchIndex | null;
  query: string;
  onOpen: (path: TabPath) => void;
}

/** Rests while the query is still being typed. */
const Results = memo(function Results({ index, query, onOpen }: ResultsProps) {
  const hits = useMemo(() => findNotes(index, query).slice(0, MOST_RESULTS), [index, query]);
  if (!index) return <p className={styles.message}>Indexing notes…</p>;
  if (query === "") return <p className={styles.message}>Type to search your notes</p>;
  if (hits.length === 0) return <p className={styles.message}>No matches found</p>;
  return (
    <VirtualList
      key={query} // another query begins at the top
      label="Notes found"
      items={hits}
      keyOf={pathOf}
      rowHeight={104}
      renderRow={(hit, tabIndex) => <ResultRow hit={hit} tabIndex={tabIndex} onOpen={onOpen} />}
    />
  );
});

const pathOf = ({ path }: SearchHit) => path;

interface ResultRowProps {
  hit: SearchHit;
  tabIndex: 0 | -1;
  onOpen: (path: TabPath) => void;
}

function ResultRow({ hit, tabIndex, onOpen }: ResultRowProps) {
  const { path, name, matchCount, snippet } = hit;
  return (
    <button type="button" className={styles.row} tabIndex={tabIndex} onClick={() => onOpen(path)}>
      <span className={styles.head}>
        <strong className={`qm-one-line ${styles.name}`}>
          <bdi>{name}</bdi>
        </strong>
        {matchCount > 1 && <span className={styles.count}>{matchCount} matches</span>}
      </span>
      <CutPath path={path} className={styles.path} />
      {snippet.length > 0 && (
        <span className={styles.snippet} dir="auto">
          {snippet.map(({ text, highlight }, i) =>
            // biome-ignore lint/suspicious/noArrayIndexKey: the pieces never change places
            highlight ? <mark key={i}>{text}</mark> : text,
          )}
        </span>
      )}
    </button>
  );
}
