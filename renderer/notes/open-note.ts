import { Text } from "@codemirror/state";
import { withLineEndsOf } from "../../shared/line-ends";
import { Store } from "../stores/store";
import { listDifferences } from "./differences";
import type {
  ChangeAuthor,
  EditableNote,
  EditorConnection,
  NoteEditor,
  TextChange,
} from "./editor-port";

/** Why a note's text isn't in its file, though it should be. */
export type SaveProblem = { kind: "unsaved"; reason: string } | { kind: "gone" };

/** Where a change was made, and how the note reads there now. */
export interface Report {
  editor: NoteEditor;
  text: Text;
}

interface OpenNoteEvents {
  onReport(note: OpenNote, changes: readonly TextChange[], report: Report): void;
  onLeave(note: OpenNote): void;
}

let lastId = 0;

/**
 * One open note: its text, its editors, and what is known of its file. Its state as a store is what
 * keeps it from its file. Only `OpenNotes` and its queue change it.
 */
export class OpenNote extends Store<SaveProblem | null> implements EditableNote {
  readonly id = `note-${++lastId}`;
  path: string;
  text = Text.empty;
  /** What the file says, as last read or written; `null` until it is read. */
  disk: string | null = null;
  /** A text on its way to the file. It stays here when the answer never came: it may have got there. */
  sent: string | null = null;
  /** Grows with each change of the text. */
  revision = 0;
  /** Up to here no revision is to be written any more. */
  settled = 0;
  /** Whether its file, or all that it said, wasn't there when last asked for. */
  isMissing = false;
  /** Whether it has been deleted or given up: whatever is still typed in it goes nowhere. */
  isClosed = false;
  #events: OpenNoteEvents;
  /** The one used last stands last. */
  #editors: NoteEditor[] = [];

  constructor(path: string, events: OpenNoteEvents) {
    super(null);
    this.path = path;
    this.#events = events;
  }

  /** The text as its file gets it, with the line ends that the file has. */
  get fileText(): string {
    return withLineEndsOf(this.disk ?? "", this.text.toString());
  }

  /** Whether the text may say something that its file doesn't. */
  get isDirty(): boolean {
    return this.revision > this.settled;
  }

  get isInEditor(): boolean {
    return this.#editors.length > 0;
  }

  get isComposing(): boolean {
    return this.#editors.some((editor) => editor.isComposing());
  }

  join(editor: NoteEditor): EditorConnection {
    this.#editors.push(editor);
    return {
      report: (changes, text) => {
        this.#editors = [...this.#editors.filter((other) => other !== editor), editor];
        this.#events.onReport(this, changes, { editor, text });
      },
      leave: () => {
        this.#editors = this.#editors.filter((other) => other !== editor);
        this.#events.onLeave(this);
      },
    };
  }

  /** Takes a change over, and brings it into the editors that don't have it yet. */
  change(changes: readonly TextChange[], author: ChangeAuthor, report?: Report): void {
    const text = report?.text ?? applyChanges(this.text, changes);
    const growth = changes.reduce(
      (sum, { from, to, insert }) => sum + insert.length - to + from,
      0,
    );
    // An editor that has missed something would mislead the others with its positions.
    const isInStep = this.text.length + growth === text.length;
    const differences = isInStep ? changes : listDifferences(this.text.toString(), text.toString());
    this.text = text;
    this.revision++;
    for (const editor of this.#editors) {
      if (editor === report?.editor) continue;
      // Undone in two editors, a change from outside would bring the old words back twice.
      const canUndo = !report && editor === this.#editors.at(-1);
      try {
        editor.receive(differences, canUndo ? author : "other pane");
      } catch (error) {
        console.error("[open-notes] an editor failed to take a change", error);
      }
    }
  }
}

function applyChanges(text: Text, changes: readonly TextChange[]): Text {
  // From the end, so that the positions still count.
  return changes.reduceRight(
    (text, { from, to, insert }) => text.replace(from, to, Text.of(insert.split("\n"))),
    text,
  );
}
