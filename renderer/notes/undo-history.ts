import { history, historyField, historyKeymap, redo, undo, undoDepth } from "@codemirror/commands";
import {
  type ChangeSet,
  type ChangeSpec,
  Compartment,
  EditorState,
  type Extension,
  Facet,
  type StateCommand,
  Transaction,
  type TransactionSpec,
} from "@codemirror/state";
import { EditorView, type KeyBinding } from "@codemirror/view";
import { findFrontmatter } from "../../shared/front-matter";
import type { EditableNote } from "./editor-port";

const place = new Compartment();
const HISTORY = history();
const ownHistory = Facet.define<OwnHistory>();

/** Undoes the person's last change, also beside previews. */
export const undoInNote: StateCommand = (target) => travel("undo", target);
export const redoInNote: StateCommand = (target) => travel("redo", target);

export const undoKeymap: readonly KeyBinding[] = historyKeymap.map((binding) => {
  if (binding.run === undo) return { ...binding, run: undoInNote };
  return binding.run === redo ? { ...binding, run: redoInNote } : binding;
});

/** The editor's state, or one with the note's own text and what can be undone there. */
export function findHistory(state: EditorState): EditorState {
  return state.facet(ownHistory)[0]?.aside ?? state;
}

/**
 * A preview may cover words of the person for a while, and the undo history would lose its hold of
 * them on the way. So while an editor shows previews, the history of the note's own text goes on
 * aside, and the editor has none.
 */
export class OwnHistory {
  readonly extension: Extension;
  readonly note: EditableNote;
  /** The note without previews; `null` while the editor shows none. */
  aside: EditorState | null;

  /** Goes on from an earlier state with the same text. */
  constructor(note: EditableNote, earlier: EditorState | null) {
    this.note = note;
    const isPlain = note.shown === note.text;
    const kept = goOnFrom(earlier);
    this.aside = isPlain ? null : EditorState.create({ doc: note.text, extensions: kept });
    this.extension = [place.of(isPlain ? kept : []), ownHistory.of(this), browserUndo];
  }

  /** To be called before previews are brought in. Returns what has to happen in the editor. */
  begin(state: EditorState): Transaction[] {
    if (this.aside || this.note.shown === this.note.text) return [];
    this.aside = EditorState.create({ doc: state.doc, extensions: goOnFrom(state) });
    return [state.update({ effects: place.reconfigure([]) })];
  }

  /** The note's own text has changed elsewhere. */
  take(change: TransactionSpec): void {
    if (this.aside) this.aside = this.aside.update(change).state;
  }

  /** The person has changed the text in this editor. */
  type(changes: ChangeSet, userEvent = ""): void {
    if (!this.aside || this.#followUndo(userEvent)) return;
    let caret = 0;
    changes.iterChangedRanges((from) => {
      caret = from;
    });
    this.take({ selection: { anchor: caret }, annotations: Transaction.addToHistory.of(false) });
    this.take({ changes, userEvent });
  }

  /** To be called when all is brought in. Returns what has to happen in the editor. */
  end(state: EditorState): Transaction[] {
    if (!this.aside || this.note.shown !== this.note.text) return [];
    const kept = goOnFrom(this.aside);
    this.aside = null;
    return [state.update({ effects: place.reconfigure(kept) })];
  }

  /** Returns false when that doesn't lead to the same text, as a preview has covered a part of it. */
  #followUndo(userEvent: string): boolean {
    if (!this.aside || (userEvent !== "undo" && userEvent !== "redo")) return false;
    const before = this.aside;
    COMMANDS[userEvent]({
      state: before,
      dispatch: ({ state }) => {
        if (state.doc.eq(this.note.text)) this.aside = state;
      },
    });
    return this.aside !== before;
  }
}

const COMMANDS = { undo, redo };

function travel(
  direction: keyof typeof COMMANDS,
  { state, dispatch }: Parameters<StateCommand>[0],
): boolean {
  const [history] = state.facet(ownHistory);
  const command = COMMANDS[direction];
  if (!history?.aside) {
    let start = state;
    if (direction === "undo" && undoDepth(state) > 0) {
      // The history knows a caret only when it has moved since the edit, and redo has to lead back to this one.
      const seen = state.update({ selection: state.selection, filter: false });
      dispatch(seen);
      start = seen.state;
    }
    return command({
      state: start,
      dispatch(transaction) {
        dispatch(transaction);
        const changes = joinProperties(transaction);
        const annotations = Transaction.addToHistory.of(false);
        if (changes.length > 0) {
          dispatch(transaction.state.update({ changes, annotations, filter: false }));
        }
      },
    });
  }
  return command({
    state: history.aside,
    dispatch({ changes: ownChanges }) {
      const changes = history.note.findShownChange(ownChanges);
      let caret = state.selection.main.head;
      changes.iterChangedRanges((_from, _to, _fromNow, toNow) => {
        caret = toNow;
      });
      dispatch(
        state.update({
          changes,
          selection: { anchor: caret },
          userEvent: direction,
          scrollIntoView: true,
          filter: false, // what is meant for typing must not alter it
        }),
      );
    },
  });
}

/**
 * The changes that bring a note's former properties, which have come back, to those that it has got since.
 * Below them they would be text.
 */
function joinProperties({ changes, state: { doc } }: Transaction): ChangeSpec[] {
  const present = findFrontmatter(doc.iterLines());
  if (!present) return [];
  const moves: ChangeSpec[] = [];
  changes.iterChanges((_from, _to, from, _toNow, insert) => {
    const former = findFrontmatter(insert.iterLines());
    if (!former || from <= present.to || doc.sliceString(present.to, from).trim() !== "") return;
    const lines = former.lines.map((line) => `${line}\n`).join("");
    const [gap = ""] = /^\n*/.exec(insert.sliceString(former.to)) ?? [];
    moves.push(
      { from: doc.lineAt(present.to).from, insert: lines },
      { from, to: from + former.to + gap.length },
    );
  });
  return moves;
}

/** The browser's own history knows nothing of what others have changed. */
const browserUndo = EditorView.domEventHandlers({
  beforeinput(event, view) {
    const command = { historyUndo: undoInNote, historyRedo: redoInNote }[event.inputType];
    if (!command) return false;
    event.preventDefault();
    return command(view);
  },
});

/** A field only takes a value when it is new, so an editor's history has to be gone before. */
function goOnFrom(earlier: EditorState | null): Extension {
  if (!earlier) return HISTORY;
  const changes = earlier.field(historyField); // now, or each editor would hold the one before it in memory
  return [historyField.init(() => changes), HISTORY];
}
