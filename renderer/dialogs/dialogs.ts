import type { AttachmentKind, StudyAttachment, StudyTreeNode } from "../../shared/study";
import type { TopicFolder } from "../notes/topics";
import { Store } from "../stores/store";

/** The dialogs that find something by what is typed. */
export type Finder = "palette" | "switcher";

/** The dialog of packs, once it has been opened: it keeps what it shows until the study closes. */
export interface LibraryDialog {
  isOpen: boolean;
  view: "catalog" | "installed";
}

/**
 * Something that the window asks of the person, one at a time. Its state as a store is the question
 * that waits, for the dialog that shows it.
 */
class PersonRequest<Question, Answer> extends Store<Question | null> {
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
interface NameQuestion {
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
interface ShowQuestion {
  /** `null` while no note is open. */
  activeNoteName: string | null;
  topics: readonly TopicFolder[];
}

type ShowChoice = { kind: "note" } | { kind: "notes" } | { kind: "topic"; path: string };

/** Which note to take. */
interface NoteQuestion {
  /** The path of the one that isn't offered; `null` offers all. */
  except: string | null;
}

/** What the window's dialogs show. `DialogHost` draws them; anyone may open one. */
export class Dialogs {
  /** The open one: they take each other's place. */
  readonly finder = new Store<Finder | null>(null);
  /** Whether they are open. */
  readonly settings = new Store(false);
  readonly library = new Store<LibraryDialog | null>(null);
  readonly templates = new Store(false);
  readonly help = new Store(false);
  readonly feedback = new Store(false);
  readonly name = new PersonRequest<NameQuestion, string>();
  readonly confirmation = new PersonRequest<Confirmation, true>();
  /** A note of the study, picked in the switcher. */
  readonly note = new PersonRequest<NoteQuestion, StudyTreeNode>();
  /** The name that a link to a note has to have. There may be no such note yet. */
  readonly linkTarget = new PersonRequest<true, string>();
  /** An attachment of the study, or the wish to bring one in from the disk. */
  readonly attachment = new PersonRequest<AttachmentKind | "any", StudyAttachment | "browse">();
  readonly show = new PersonRequest<ShowQuestion, ShowChoice>();
  /** The id of a voice model, once one is installed. */
  readonly voiceModel = new PersonRequest<true, string>();
  /** The paths of the notes for a deck, in their order. */
  readonly deckNotes = new PersonRequest<true, string[]>();

  openPalette = (): void => this.finder.setState("palette");

  openSwitcher = (): void => this.finder.setState("switcher");

  openSettings = (): void => this.settings.setState(true);

  closeSettings = (): void => this.settings.setState(false);

  /** Without a view it opens on the one that was asked for last. */
  openLibrary = (view = this.library.getState()?.view ?? "catalog"): void =>
    this.library.setState({ isOpen: true, view });

  closeLibrary = (): void => {
    const library = this.library.getState();
    if (library) this.library.setState({ ...library, isOpen: false });
  };

  openTemplates = (): void => this.templates.setState(true);

  closeTemplates = (): void => this.templates.setState(false);

  openHelp = (): void => this.help.setState(true);

  closeHelp = (): void => this.help.setState(false);

  openFeedback = (): void => this.feedback.setState(true);

  closeFeedback = (): void => this.feedback.setState(false);

  /** Closes a finder. What it has opened in its own place stays. */
  closeFinder = (finder: Finder): void => {
    if (this.finder.getState() === finder) this.finder.setState(null);
  };

  /** Ends what belongs to a study which closes. */
  cancelQuestions = (): void => {
    this.closeSettings();
    this.library.setState(null);
    this.closeTemplates();
    this.closeHelp();
    this.closeFeedback();
    for (const dialog of Object.values(this)) {
      if (dialog instanceof PersonRequest) dialog.answer(null);
    }
  };
}
