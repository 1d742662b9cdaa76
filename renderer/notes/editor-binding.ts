import { isolateHistory } from "@codemirror/commands";
import { Annotation, type ChangeSet, Transaction, type TransactionSpec } from "@codemirror/state";
import { type EditorView, ViewPlugin, type ViewUpdate } from "@codemirror/view";
import type { ChangeAuthor, EditableNote, TextChange } from "./editor-port";

/** Marks a transaction that brings a change from elsewhere into the editor. */
const broughtIn = Annotation.define<ChangeAuthor>();

/**
 * Binds a view to its note: `EditorState.create({ doc: note.text, extensions: [bindToNote(note), …] })`,
 * and the view made at once. From then on its changes are the note's, and the note's are its own.
 */
export function bindToNote(note: EditableNote) {
  // A plugin hears of all updates in their order. A listener doesn't, when one before it dispatches.
  return ViewPlugin.define((view: EditorView) => {
    const connection = note.join({
      receive: (changes, author) => view.dispatch(bringIn(changes, author)),
      isComposing: () => view.compositionStarted,
    });
    return {
      update({ docChanged, changes, transactions, state }: ViewUpdate) {
        if (!docChanged || transactions.some(authorOf)) return;
        connection.report(listChanges(changes), state.doc);
      },
      destroy: connection.leave,
    };
  });
}

/** Who made the change that a transaction brings in from elsewhere; `undefined` for one made here. */
export function authorOf(transaction: Transaction): ChangeAuthor | undefined {
  return transaction.annotation(broughtIn);
}

/** The transaction that brings a change from elsewhere into an editor. */
export function bringIn(changes: readonly TextChange[], author: ChangeAuthor): TransactionSpec {
  return {
    changes,
    annotations: [
      broughtIn.of(author),
      Transaction.remote.of(true),
      author === "other pane" ? Transaction.addToHistory.of(false) : isolateHistory.of("full"),
    ],
    filter: false, // what is meant for typing must not alter it
  };
}

export function listChanges(changes: ChangeSet): TextChange[] {
  const list: TextChange[] = [];
  changes.iterChanges((from, to, _fromNow, _toNow, insert) => {
    list.push({ from, to, insert: insert.toString() });
  });
  return list;
}
