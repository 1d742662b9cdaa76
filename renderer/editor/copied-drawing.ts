import { Prec } from "@codemirror/state";
import { EditorView } from "@codemirror/view";
import { parseCanvasNoteCards } from "../../shared/links/canvas-cards";
import { noteName } from "../../shared/paths";

/** How the whiteboard's text begins when something was copied there. */
const COPIED_DRAWING_RE = /^\{\s*"type":\s*"excalidraw\/clipboard"/;

interface CopiedElement {
  id?: string;
  type?: string;
  originalText?: string;
  containerId?: string | null;
  customData?: unknown;
}

/** What was copied on a canvas is pasted as words, and not as the record that whiteboards exchange. */
export const copiedDrawings = Prec.high([
  EditorView.clipboardInputFilter.of(readCopiedDrawing),
  EditorView.domEventHandlers({
    paste({ clipboardData }) {
      const text = clipboardData?.getData("text/plain");
      return !!text && readCopiedDrawing(text) === ""; // nothing takes the place of selected words
    },
  }),
]);

/** The cards of a copied drawing as links, and its other texts. Any other text comes back as it is. */
export function readCopiedDrawing(text: string): string {
  const texts = COPIED_DRAWING_RE.test(text) && listTexts(text);
  if (!texts) return text;
  const links = parseCanvasNoteCards("", text).map(({ target, resolvedPath }) =>
    resolvedPath === null ? `[[${target}]]` : `[[${noteName(target)}]]`,
  );
  return [...links, ...texts].join("\n");
}

/** Without those on cards, whose links say as much. `null` when the copy is broken. */
function listTexts(text: string): string[] | null {
  try {
    const elements: CopiedElement[] = JSON.parse(text).elements;
    const cards = new Set(elements.filter(({ customData }) => customData).map(({ id }) => id));
    return elements.flatMap(({ type, originalText, containerId }) =>
      type === "text" && originalText && !(containerId && cards.has(containerId))
        ? originalText
        : [],
    );
  } catch {
    return null;
  }
}
