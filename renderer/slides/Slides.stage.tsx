import type { FileReadResult } from "../../shared/study";
import type { SlideDeck } from "./deck";
import { SlidesPane } from "./SlidesPane";

interface SlidesStageProps {
  content: string;
  deck: SlideDeck;
  readNotes: (paths: string[]) => Promise<FileReadResult[]>;
}

/** A note and a deck side by side, above a button that belongs to neither, for the tests. */
export function SlidesStage({ content, deck, readNotes }: SlidesStageProps) {
  return (
    <>
      <button type="button" onClick={({ currentTarget }) => currentTarget.append("!")}>
        Amen
      </button>
      <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr", height: 500 }}>
        <SlidesPane filePath="/study/Ruth.md" content={content} />
        <SlidesPane deck={deck} readNotes={readNotes} />
      </div>
    </>
  );
}
