import {
  EditorSelection,
  type Extension,
  Prec,
  type Text,
  type Transaction,
  type TransactionSpec,
} from "@codemirror/state";
import { Decoration, type DecorationSet, EditorView, ViewPlugin } from "@codemirror/view";
import { findFrontmatter } from "../../shared/front-matter";
import { listChanges } from "../notes/editor-binding";
import { keepWithDocument } from "./document-scan";

/** Where the front matter stands, without the line break behind it; `null` when a note has none. */
export const findFrontmatterRange = keepWithDocument((doc): { from: 0; to: number } | null => {
  const block = findFrontmatter(doc.iterLines());
  return block && { from: 0, to: block.to };
});

/** Where the text behind the front matter begins; 0 without one. */
export function positionPastFrontmatter(doc: Text): number {
  const block = findFrontmatterRange(doc);
  return block ? Math.min(block.to + 1, doc.length) : 0;
}

/**
 * Hides the front matter, which the properties form edits. To the caret it is one thing, and
 * Backspace behind it removes it whole.
 */
export const frontmatterHidePlugin = ViewPlugin.define(
  (view) => ({
    hidden: hideLines(view.state.doc),
    update({ docChanged, state }) {
      if (docChanged) this.hidden = hideLines(state.doc);
    },
  }),
  {
    decorations: ({ hidden }) => hidden,
    provide: () => [
      EditorView.atomicRanges.of(({ state: { doc } }) => {
        const end = positionPastFrontmatter(doc);
        return end > 0 ? Decoration.set(Decoration.mark({}).range(0, end)) : Decoration.none;
      }),
    ],
  },
);

/** Keeps caret and typing behind the hidden front matter, so that nobody breaks what can't be seen. */
export function spareFrontmatter(
  transaction: Transaction,
): Transaction | readonly TransactionSpec[] {
  const { startState, newDoc, newSelection } = transaction;
  if (transaction.docChanged && !sparesFrontmatter(transaction)) return [];
  if (endsWithFrontmatter(startState.doc) && isAddedAtEnd(transaction)) {
    return [{ changes: { from: startState.doc.length, insert: "\n" } }, transaction];
  }
  const textStart = positionPastFrontmatter(newDoc);
  if (newSelection.ranges.every(({ from }) => from >= textStart)) return transaction;
  return [transaction, { selection: moveBehind(newSelection, textStart), sequential: true }];
}

/** Does so for what passes by `spareFrontmatter`. */
export const frontmatterGuard: Extension = [
  // Who holds Backspace down means the words: it stops above them, and takes no more until it is pressed anew.
  Prec.high(
    EditorView.domEventHandlers({
      keydown: ({ key, repeat }, { state }) =>
        repeat &&
        key === "Backspace" &&
        state.selection.main.to === positionPastFrontmatter(state.doc),
    }),
  ),
  // A change from outside passes no filter. It may have put front matter behind the caret.
  EditorView.updateListener.of(({ view, state, docChanged }) => {
    if (docChanged && state.selection.main.from < positionPastFrontmatter(state.doc)) {
      view.dispatch({ selection: state.selection });
    }
  }),
];

/**
 * A note that ends with its front matter shows one empty line, though its file has none. This makes
 * it a real one, for what has to find a line at the caret.
 */
export function startLineBelowFrontmatter(view: EditorView): void {
  const { doc } = view.state;
  if (!view.plugin(frontmatterHidePlugin) || !endsWithFrontmatter(doc)) return;
  view.dispatch({
    changes: { from: doc.length, insert: "\n" },
    selection: { anchor: doc.length + 1 },
    filter: false,
  });
}

const hiddenLine = Decoration.line({ class: "cm-frontmatter-hidden" });

function hideLines(doc: Text): DecorationSet {
  const block = findFrontmatterRange(doc);
  if (!block) return Decoration.none;
  const ranges = [];
  for (let line = doc.line(1); line.to <= block.to; line = doc.line(line.number + 1)) {
    if (line.to === doc.length) {
      // The caret needs a line to stand on.
      ranges.push(Decoration.replace({}).range(line.from, line.to));
      break;
    }
    ranges.push(hiddenLine.range(line.from));
  }
  return Decoration.set(ranges);
}

export function endsWithFrontmatter(doc: Text): boolean {
  return findFrontmatterRange(doc)?.to === doc.length;
}

/** Whether the front matter stays as it is, or goes as a whole. */
function sparesFrontmatter({ startState, newDoc, changes }: Transaction): boolean {
  const block = findFrontmatterRange(startState.doc);
  const [first] = listChanges(changes);
  if (!block || !first || first.from > block.to) return true;
  if (first.from < block.to) return first.from === 0 && first.to >= block.to;
  // What removes the line behind it may take the fence's line break, and leave its own.
  return newDoc.lineAt(block.to).to === block.to || endsWithFrontmatter(startState.doc);
}

function isAddedAtEnd({ startState, changes, docChanged }: Transaction): boolean {
  return docChanged && listChanges(changes).every(({ from }) => from === startState.doc.length);
}

/** A range that nobody can see just goes, unless it is the only one. */
function moveBehind({ ranges, main }: EditorSelection, start: number): EditorSelection {
  const visible = ranges.filter(({ to }) => to >= start);
  const moved = (visible.length > 0 ? visible : [main]).map(({ anchor, head }) =>
    EditorSelection.range(Math.max(anchor, start), Math.max(head, start)),
  );
  return EditorSelection.create(moved, Math.max(0, visible.indexOf(main)));
}
