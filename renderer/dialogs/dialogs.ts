import type { AttachmentKind, StudyAttachment, StudyTreeNode } from "../../shared/study";
import { Store } from "../stores/store";
import {
  type Confirmation,
  type NameQuestion,
  type NoteQuestion,
  PersonRequest,
  type ShowChoice,
  type ShowQuestion,
} from "./requests";

/** The dialogs that find something by what is typed. */
export type Finder = "palette" | "switcher";

/** The dialog of packs, once it has been opened: it keeps what it shows until the study closes. */
export interface LibraryDialog {
  isOpen: boolean;
  view: "catalog" | "installed";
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
    this.name.answer(null);
    this.confirmation.answer(null);
    this.note.answer(null);
    this.linkTarget.answer(null);
    this.attachment.answer(null);
    this.show.answer(null);
    this.voiceModel.answer(null);
    this.deckNotes.answer(null);
  };
}
