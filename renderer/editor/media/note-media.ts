import { Prec } from "@codemirror/state";
import { type EditorView, keymap } from "@codemirror/view";
import type { AttachmentKind } from "../../../shared/study";
import type { EmbedPlace } from "../../media/attachments";
import type { EditableNote } from "../../notes/editor-port";
import type { Holder } from "../holder";
import { makeAttachmentPasteHandler } from "./attached-files";
import { followShownEditors, holdEmbedPlace } from "./embed-places";
import { leaveTranscript } from "./leave-transcript";
import { mediaEmbedDecorationPlugin } from "./media-embeds";

/** What an editor needs of the window for pictures, sound and video. */
export interface NoteMedia {
  /** Empty without an open study. */
  getStudyPath: () => string;
  /** Brings pasted or dropped files into the study and their embeds into the note. */
  attachFiles: (files: readonly File[], place: EmbedPlace) => Promise<void>;
  /** Does so with files that the person chooses on the disk. */
  pickAndInsertAttachments: (kind: AttachmentKind | "any", place: EmbedPlace) => Promise<void>;
  /** Resolves when the recording has begun, or can't. It belongs to the note, not to an editor. */
  startRecording: (kind: "audio" | "video", note: EditableNote) => Promise<void>;
  /** Writes down a recording and puts its words under it. The note names it by `target`. */
  transcribe: (note: EditableNote, target: string) => Promise<void>;
}

export const NO_MEDIA: NoteMedia = {
  getStudyPath: () => "",
  attachFiles: async (_files, place) => place.release(),
  pickAndInsertAttachments: async (_kind, place) => place.release(),
  startRecording: async () => {},
  transcribe: async () => {},
};

/** What the window can do with the media of an open editor's note. */
export interface MediaHandle {
  /** Lets the person choose files on the disk and embeds them. Resolves when all are there. */
  attachByPicker(kind: AttachmentKind | "any"): Promise<void>;
  /** Begins a recording for the note. It goes on when the editor has gone. */
  startAudioRecording(): Promise<void>;
  startVideoRecording(): Promise<void>;
}

export function createMediaHandle(
  holder: Holder<EditorView | null>,
  note: EditableNote,
  media: Holder<NoteMedia>,
): MediaHandle {
  const record = async (kind: "audio" | "video") => {
    if (holder.current) await media.current.startRecording(kind, note);
  };
  return {
    async attachByPicker(kind) {
      if (!holder.current) return;
      await media.current.pickAndInsertAttachments(kind, holdEmbedPlace(note));
    },
    startAudioRecording: () => record("audio"),
    startVideoRecording: () => record("video"),
  };
}

/** Shows a note's media in its editor, and takes in what is pasted or dropped there. */
export function noteMedia(note: EditableNote, media: Holder<NoteMedia>) {
  return [
    mediaEmbedDecorationPlugin(() => media.current.getStudyPath()),
    makeAttachmentPasteHandler(note, (files, place) => media.current.attachFiles(files, place)),
    followShownEditors(note),
    Prec.highest(keymap.of([{ key: "Enter", run: leaveTranscript }])),
  ];
}
