import type { Api } from "../../../shared/bridge-contract";
import { basename, noteName } from "../../../shared/paths";
import type { FileOrder, StudyTreeNode } from "../../../shared/study";
import type { Dialogs } from "../../dialogs/dialogs";
import type { NoteViews } from "../../note-pane/note-views";
import { sortBasenames } from "../../notes/file-order";
import type { OpenNotes } from "../../notes/open-notes";
import type { DeckInputs } from "../../slides/DeckTab";
import type { DeckNote, SlideDeck } from "../../slides/deck";
import type { Store } from "../../stores/store";
import { pushToast } from "../../ui/toasts";
import type { TabMove } from "../../workspace/moved-tabs";
import type { WantedFocus } from "../../workspace/panes/wanted-focus";
import { makeDeckPath, parseDeckPath } from "../../workspace/tab-paths";
import type { Workspace } from "../../workspace/workspace";
import type { Opening } from "../actions/opening";
import type { StudyNotes } from "../study/study-notes";

interface PresentingDeps {
  backEnd: Pick<Api["study"], "readFiles">;
  workspace: Workspace;
  studyNotes: Pick<StudyNotes, "getState">;
  notes: Pick<OpenNotes, "find" | "flushSave">;
  fileOrder: Store<FileOrder>;
  opening: Pick<Opening, "handleOpenFile">;
  views: Pick<NoteViews, "setMode">;
  wantedFocus: Pick<WantedFocus, "ask">;
  dialogs: Pick<Dialogs, "show" | "deckNotes">;
}

/** What turns notes into slides: the open one, some of them, or a topic. */
export function createPresenting(deps: PresentingDeps) {
  const { backEnd, workspace, studyNotes, notes, fileOrder, opening, views, wantedFocus, dialogs } =
    deps;
  /** By their ids, for as long as the window lives. */
  const decks = new Map<string, SlideDeck>();

  function presentActiveNoteAsSlides(): void {
    const path = workspace.focusedNote();
    if (path === null) {
      const message = 'Open a note first, then choose "Present this note."';
      pushToast({ kind: "info", message });
      return;
    }
    wantedFocus.ask(path); // the keys lead through the slides, not back to the dock
    views.setMode("slides");
  }

  async function openComposedDeck(title: string, deckNotes: readonly DeckNote[]): Promise<void> {
    if (deckNotes.length === 0) {
      pushToast({ kind: "info", message: "Pick at least one note to build a deck." });
      return;
    }
    const id = `d${Math.random().toString(36).slice(2, 10)}`;
    decks.set(id, { id, title, notes: deckNotes });
    const path = makeDeckPath(id, title);
    wantedFocus.ask(path);
    await opening.handleOpenFile(path);
  }

  async function handleOpenTopicAsDeck(topicPath: string): Promise<void> {
    const { noteIndex, topicMembership } = studyNotes.getState();
    if (!noteIndex) return;
    const topic = basename(topicPath) || "Topic";
    const members = topicMembership.get(topic) ?? [];
    if (members.length === 0) {
      const message = "This topic has no notes to turn into a deck yet.";
      pushToast({ kind: "info", message });
      return;
    }
    const order = fileOrder.getState();
    const sorted = sortTopicNotes(members, noteIndex.rootPath, topicPath, order);
    await openComposedDeck(
      topic,
      sorted.map(({ path }) => toDeckNote(path)),
    );
  }

  /** Lets the person tick notes, and shows them in the order of the ticks. */
  async function handleComposeDeck(): Promise<void> {
    const paths = (await dialogs.deckNotes.ask(true)) ?? [];
    if (paths.length === 0) return;
    const deckNotes = paths.map(toDeckNote);
    const [first, ...others] = deckNotes;
    await openComposedDeck(first && others.length === 0 ? first.name : "Untitled deck", deckNotes);
  }

  const deckInputs: DeckInputs = {
    resolveDeck: (path) => decks.get(parseDeckPath(path)?.id ?? "") ?? null,
    async readNotes(paths) {
      await notes.flushSave(); // else the last sentence is missing
      return backEnd.readFiles(paths);
    },
  };

  return {
    deckInputs,

    /** Decks find their notes under new names. A show that is on goes on with what it has read. */
    followMove(move: TabMove): void {
      for (const note of Array.from(decks.values()).flatMap(({ notes }) => notes)) {
        const path = move(note.path);
        if (path !== null && path !== note.path) Object.assign(note, toDeckNote(path));
      }
    },
    handleOpenTopicAsDeck,
    handleComposeDeck,

    /** Asks what to present, and does it. */
    async handleOpenPresent(): Promise<void> {
      const note = workspace.focusedNote();
      const activeNoteName = (note && noteName(note)) || null;
      const choice = await dialogs.show.ask({
        activeNoteName,
        topics: studyNotes.getState().topics,
      });
      if (choice?.kind === "note") presentActiveNoteAsSlides();
      else if (choice?.kind === "notes") await handleComposeDeck();
      else if (choice) await handleOpenTopicAsDeck(choice.path);
    },

    /** Shows notes as slides, and saves those of the open one as a file. */
    async exportActiveNoteAsPptx(): Promise<void> {
      views.setMode("slides");
      const path = workspace.focusedNote();
      if (path === null) {
        pushToast({ kind: "warning", message: "Open a note first to export its slides." });
        return;
      }
      const note = notes.find(path);
      if (!note) {
        const message = "Note content is still loading — try again in a moment.";
        pushToast({ kind: "info", message });
        return;
      }
      const text = note.text.toString();
      const name = noteName(path) || "Untitled";
      const [{ parseSlides }, { saveSlides }] = await Promise.all([
        import("../../slides/slides"),
        import("../../slides/save-slides"),
      ]);
      await saveSlides(parseSlides(text, name), name, "App.exportActiveNoteAsPptx");
    },
  };
}

/** A topic's notes: first those that the person has given a place in its folder, then the others by name. */
function sortTopicNotes(
  members: readonly StudyTreeNode[],
  studyRoot: string,
  topicPath: string,
  order: FileOrder,
): StudyTreeNode[] {
  const names = Array.from(new Set(members.map(({ name }) => name)));
  const sorted = sortBasenames(names, studyRoot, topicPath, order, () => 0);
  const places = new Map(sorted.map((name, i) => [name, i]));
  const placeOf = ({ name }: StudyTreeNode) => places.get(name) ?? 0;
  return members.toSorted((a, b) => placeOf(a) - placeOf(b));
}

function toDeckNote(path: string): DeckNote {
  return { path, name: noteName(path) };
}
