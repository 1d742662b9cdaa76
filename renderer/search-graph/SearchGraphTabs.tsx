import { type Store, useStore } from "../stores/store";
import { type BibleSearchGraphActions, BibleSearchGraphPane } from "./BibleSearchGraphPane";
import type { SearchGraphData } from "./bible-search-graph";
import { LibrarySearchGraphPane } from "./LibrarySearchGraphPane";
import type { LibrarySearchGraphData } from "./library-search-graph";

/** What the window gives to the tabs that draw a search. Without a search there is no data. */
export interface SearchGraphInputs extends BibleSearchGraphActions {
  bibleData: Store<SearchGraphData | null>;
  libraryData: Store<LibrarySearchGraphData | null>;
}

export function BibleSearchGraphTab({ inputs }: { inputs: SearchGraphInputs }) {
  const { bibleData, libraryData: _, ...actions } = inputs;
  return <BibleSearchGraphPane data={useStore(bibleData)} {...actions} />;
}

export function LibrarySearchGraphTab({ inputs }: { inputs: SearchGraphInputs }) {
  return (
    <LibrarySearchGraphPane data={useStore(inputs.libraryData)} onOpenFile={inputs.onOpenNote} />
  );
}
