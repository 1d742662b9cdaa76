import { type ComponentType, memo, useEffect, useMemo } from "react";
import { compareByName } from "../../../shared/by-name";
import type { InstalledPack } from "../../../shared/library";
import type { StudyTreeNode } from "../../../shared/study";
import { AttachmentPickerModal } from "../../dialogs/AttachmentPickerModal";
import { CommandPalette } from "../../dialogs/CommandPalette";
import { ConfirmModal } from "../../dialogs/ConfirmModal";
import type { Dialogs } from "../../dialogs/dialogs";
import { NamePromptModal } from "../../dialogs/NamePromptModal";
import { NotePickerModal } from "../../dialogs/NotePickerModal";
import { QuickSwitcher } from "../../dialogs/QuickSwitcher";
import type { RecoveryInputs } from "../../settings/RecoveryRow";
import { useStore } from "../../stores/store";
import type { TemplateNote } from "../../templates/templates";
import type { AppCommand } from "../../ui/app-command";
import { loadLate } from "../../ui/load-late";
import { useTopLayer } from "../../ui/top-layer";

const SettingsModal = loadDialog(() =>
  import("../../settings/SettingsModal").then((module) => module.SettingsModal),
);
const PresentChooserModal = loadDialog(() =>
  import("../../present/PresentChooserModal").then((module) => module.PresentChooserModal),
);
const MultiNotePickerModal = loadDialog(() =>
  import("../../present/MultiNotePickerModal").then((module) => module.MultiNotePickerModal),
);

const LibraryModal = loadDialog(() =>
  import("../../library/LibraryModal").then((module) => module.LibraryModal),
);

const TemplateModal = loadDialog(() =>
  import("../../templates/TemplateModal").then((module) => module.TemplateModal),
);

const HelpModal = loadDialog(() =>
  import("../../help/HelpModal").then((module) => module.HelpModal),
);

const FeedbackModal = loadDialog(() =>
  import("../../feedback/FeedbackModal").then((module) => module.FeedbackModal),
);
const TranscriptionModelModal = loadDialog(() =>
  import("../../local-models/TranscriptionModelModal").then(
    (module) => module.TranscriptionModelModal,
  ),
);

interface DialogHostProps {
  dialogs: Dialogs;
  commands: readonly AppCommand[];
  /** The open study's folder with all its notes. */
  studyRoot: StudyTreeNode;
  /** Opens what was found in the switcher. */
  onOpenFile: (path: string) => void;
  /** Removes a pack with what it has brought. */
  onRemovePack: (pack: InstalledPack) => Promise<void>;
  /** Makes a note from a template, and closes the dialog if that succeeds. */
  onCreateFromTemplate: (note: TemplateNote) => Promise<void>;
  /** What the recovery browser follows. */
  recovery?: Omit<RecoveryInputs, "studyPath">;
}

/** Every dialog that the window can open while it shows a study. */
export const DialogHost = memo(function DialogHost({
  dialogs,
  commands,
  studyRoot,
  onOpenFile,
  onRemovePack,
  onCreateFromTemplate,
  recovery,
}: DialogHostProps) {
  const files = useMemo(() => listByName(studyRoot), [studyRoot]);
  const finder = useStore(dialogs.finder);
  const isSettingsOpen = useStore(dialogs.settings);
  const library = useStore(dialogs.library);
  const isTemplatesOpen = useStore(dialogs.templates);
  const isHelpOpen = useStore(dialogs.help);
  const isFeedbackOpen = useStore(dialogs.feedback);
  const name = useStore(dialogs.name);
  const confirmation = useStore(dialogs.confirmation);
  const note = useStore(dialogs.note);
  const linkTarget = useStore(dialogs.linkTarget);
  const show = useStore(dialogs.show);
  const needsVoiceModel = useStore(dialogs.voiceModel) !== null;
  const isComposingDeck = useStore(dialogs.deckNotes) !== null;
  const attachmentKind = useStore(dialogs.attachment);
  const otherFiles = useMemo(
    () => (note ? files.filter(({ path }) => path !== note.except) : []),
    [files, note],
  );
  useEffect(() => dialogs.cancelQuestions, [dialogs]);

  return (
    <>
      <CommandPalette
        open={finder === "palette"}
        commands={commands}
        onClose={() => dialogs.closeFinder("palette")}
      />
      <QuickSwitcher
        open={finder === "switcher"}
        files={files}
        onOpenFile={onOpenFile}
        onClose={() => dialogs.closeFinder("switcher")}
      />
      {library && (
        <LibraryModal
          key={studyRoot.path}
          open={library.isOpen}
          initialView={library.view}
          studyRoot={studyRoot.path}
          onClose={dialogs.closeLibrary}
          onRemove={onRemovePack}
        />
      )}
      {isSettingsOpen && (
        <SettingsModal
          open
          onClose={dialogs.closeSettings}
          confirm={dialogs.confirmation.ask}
          recovery={recovery && { ...recovery, studyPath: studyRoot.path }}
        />
      )}
      {isTemplatesOpen && (
        <TemplateModal open onClose={dialogs.closeTemplates} onCreate={onCreateFromTemplate} />
      )}
      {isHelpOpen && (
        <HelpModal open onClose={dialogs.closeHelp} onOpenFeedback={dialogs.openFeedback} />
      )}
      {isFeedbackOpen && <FeedbackModal open onClose={dialogs.closeFeedback} />}
      <QuickSwitcher
        open={note !== null}
        files={otherFiles}
        onOpenFile={(path) => dialogs.note.answer(files.find((file) => file.path === path) ?? null)}
        onClose={() => dialogs.note.answer(null)}
      />
      <NotePickerModal
        open={linkTarget !== null}
        studyPath={studyRoot.path}
        files={files}
        onPick={dialogs.linkTarget.answer}
        onCancel={() => dialogs.linkTarget.answer(null)}
      />
      {show && (
        <PresentChooserModal
          open
          {...show}
          onPresentActiveNote={() => dialogs.show.answer({ kind: "note" })}
          onBuildCustomDeck={() => dialogs.show.answer({ kind: "notes" })}
          onPresentTopic={(path) => dialogs.show.answer({ kind: "topic", path })}
          onCancel={() => dialogs.show.answer(null)}
        />
      )}
      {needsVoiceModel && (
        <TranscriptionModelModal
          open
          onClose={() => dialogs.voiceModel.answer(null)}
          onInstalled={dialogs.voiceModel.answer}
          confirm={dialogs.confirmation.ask}
        />
      )}
      {isComposingDeck && (
        <MultiNotePickerModal
          open
          files={files}
          title="Present notes"
          submitLabel={labelPresentButton}
          onSubmit={dialogs.deckNotes.answer}
          onCancel={() => dialogs.deckNotes.answer(null)}
        />
      )}
      {attachmentKind && (
        <AttachmentPickerModal
          key={attachmentKind}
          kind={attachmentKind}
          studyPath={studyRoot.path}
          onPickExisting={dialogs.attachment.answer}
          onBrowseDisk={() => dialogs.attachment.answer("browse")}
          onCancel={() => dialogs.attachment.answer(null)}
        />
      )}
      {name && (
        <NamePromptModal
          open
          {...name}
          onSubmit={dialogs.name.answer}
          onCancel={() => dialogs.name.answer(null)}
        />
      )}
      {confirmation && (
        <ConfirmModal
          open
          {...confirmation}
          onAgree={() => dialogs.confirmation.answer(true)}
          onCancel={() => dialogs.confirmation.answer(null)}
        />
      )}
    </>
  );
});

/** All notes in the tree's order, but for "Psalm 10", which comes behind "Psalm 9". */
function listByName({ children = [] }: StudyTreeNode): StudyTreeNode[] {
  const sorted = children.toSorted((a, b) => compareByName(a.name, b.name));
  const files = sorted.filter(({ kind }) => kind === "file");
  return [...sorted.filter(({ kind }) => kind === "dir").flatMap(listByName), ...files];
}

function labelPresentButton(count: number): string {
  if (count === 0) return "Present";
  return count === 1 ? "Present 1 note" : `Present ${count} notes`;
}

function loadDialog<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return loadLate(load, KeysHeldBack);
}

/** What is typed for a dialog that is still to come must not go into the note below. */
function KeysHeldBack() {
  useTopLayer({ hearKey: (event) => event.preventDefault() });
  return null;
}
