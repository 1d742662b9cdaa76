import type { Extension } from "@codemirror/state";
import { dropCursor, EditorView } from "@codemirror/view";
import { hasVerses, readVerseQuote } from "../scripture/verse-drag";
import {
  findFrontmatterRange,
  frontmatterHidePlugin,
  startLineBelowFrontmatter,
} from "./frontmatter";
import { insertBlock } from "./text-operations";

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
  // Above the first line lies hidden front matter, which takes no text.
  const hidden = view.plugin(frontmatterHidePlugin) && findFrontmatterRange(view.state.doc);
  const textStart = hidden ? hidden.to + 1 : 0;
  const at = Math.max(view.posAtCoords(point, false), textStart);
  const insertion = insertBlock(view.state, quote, undefined, { from: at, to: at });
  view.dispatch({ ...insertion, userEvent: "input.drop" });
  view.focus();
}
