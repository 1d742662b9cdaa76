import type { Extension } from "@codemirror/state";
import { dropCursor, EditorView } from "@codemirror/view";
import { hasVerses, readVerseQuote } from "../scripture/verse-drag";
import { startLineBelowFrontmatter } from "./frontmatter";
import { insertQuote } from "./quotes";

/** Verses dragged from the Bible become a quote on lines of its own, where they are dropped. */
export const droppedVerses: Extension = [
  dropCursor(),
  EditorView.domEventHandlers({
    dragover(event) {
      if (!event.dataTransfer || !hasVerses(event.dataTransfer)) return false;
      event.dataTransfer.dropEffect = "copy";
      event.preventDefault();
      return true;
    },
    drop(event, view) {
      if (!event.dataTransfer || !hasVerses(event.dataTransfer)) return false;
      const quote = readVerseQuote(event.dataTransfer);
      if (quote === "") return false;
      event.preventDefault();
      insertAtPoint(view, quote, { x: event.clientX, y: event.clientY });
      return true;
    },
  }),
];

function insertAtPoint(view: EditorView, quote: string, point: { x: number; y: number }): void {
  startLineBelowFrontmatter(view);
  const insertion = insertQuote(view.state, quote, view.posAtCoords(point, false));
  view.dispatch({ ...insertion, userEvent: "input.drop" });
  view.focus();
}
