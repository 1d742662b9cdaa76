import type { TopicFolder } from "../notes/topics";
import { Store } from "../stores/store";

/**
 * Something that the window asks of the person, one at a time. Its state as a store is the question
 * that waits, for the dialog that shows it.
 */
export class PersonRequest<Question, Answer> extends Store<Question | null> {
  #answer: ((answer: Answer | null) => void) | null = null;

  constructor() {
    super(null);
  }

  /** Resolves with the answer, or with `null` when there is none or another question comes first. */
  ask = (question: Question): Promise<Answer | null> => {
    this.answer(null);
    this.setState(question);
    return new Promise((resolve) => {
      this.#answer = resolve;
    });
  };

  /** Ends the question. */
  answer = (answer: Answer | null): void => {
    const resolve = this.#answer;
    this.#answer = null;
    this.setState(null);
    resolve?.(answer);
  };
}

/** A name to be typed, as `NamePromptModal` asks for it. */
export interface NameQuestion {
  title: string;
  placeholder?: string;
  initialValue?: string;
  submitLabel?: string;
}

/** Something to agree to before it is done. */
export interface Confirmation {
  question: string;
  /** What the button says that does it. */
  agreeLabel: string;
}

/** What to present. */
export interface ShowQuestion {
  /** `null` while no note is open. */
  activeNoteName: string | null;
  topics: readonly TopicFolder[];
}

export type ShowChoice = { kind: "note" } | { kind: "notes" } | { kind: "topic"; path: string };

/** Which note to take. */
export interface NoteQuestion {
  /** The path of the one that isn't offered; `null` offers all. */
  except: string | null;
}
