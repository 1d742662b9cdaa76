import { useRef } from "react";
import type { FileReadResult } from "../../shared/study";
import type { TabPath } from "../../shared/workspace";
import type { PageHandle } from "../reading/ReadingView";
import { PaneMessage } from "../workspace/panes/PaneMessage";
import { useWantedFocus } from "../workspace/panes/useWantedFocus";
import { parseDeckPath } from "../workspace/tab-paths";
import type { SlideDeck } from "./deck";
import { SlidesPane } from "./SlidesPane";

/** What the window gives to the tabs of its decks. */
export interface DeckInputs {
  /** `null` for a deck of an earlier start: the tab is kept, the deck isn't. */
  resolveDeck: (path: TabPath) => SlideDeck | null;
  /** Reads notes with all that has been typed in them. */
  readNotes: (paths: string[]) => Promise<FileReadResult[]>;
}

export function DeckTab({ path, inputs }: { path: TabPath; inputs: DeckInputs }) {
  const deck = inputs.resolveDeck(path);
  const slidesRef = useRef<PageHandle>(null);
  const areaRef = useRef<HTMLDivElement>(null);
  useWantedFocus(areaRef, () => slidesRef.current?.focus());
  if (deck) {
    return (
      <div ref={areaRef} style={{ display: "contents" }}>
        <SlidesPane ref={slidesRef} deck={deck} readNotes={inputs.readNotes} />
      </div>
    );
  }
  const title = parseDeckPath(path)?.title;
  return (
    <PaneMessage>
      {title
        ? `"${title}" is no longer available in this session. Close this tab and recreate the deck from the Topics sidebar or the command palette.`
        : "This deck is no longer available. Close the tab and recreate it."}
    </PaneMessage>
  );
}
