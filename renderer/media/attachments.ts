import type { Api } from "../../shared/bridge-contract";
import { basename } from "../../shared/paths";
import type { FileLocation } from "../../shared/settings";
import type { AttachmentKind } from "../../shared/study";
import { errorText } from "../ui/error-text";
import { dismissToast, pushToast } from "../ui/toasts";
import {
  computeRelPathForName,
  deriveAttachmentName,
  sanitizeAttachmentName,
} from "./attachment-names";
import { copyLargeFile, type GrowingFileRequests } from "./growing-file";

/** What arrives in one message, which a note's save may have to wait for. */
const SMALL_FILE_BYTES = 1024 * 1024;
/** From here on the copy takes so long that one wants to know of it. */
const SLOW_FILE_BYTES = 50 * 1024 * 1024;

/** Where in a note the embeds of files will stand that are still on their way into the study. */
export interface EmbedPlace {
  /** Of the note, which may get another name meanwhile. */
  readonly notePath: string;
  /** Whatever the note is shown in by then. Several come one behind the other. */
  insertEmbedMarkup(relPath: string): void;
  /** Nothing more will come. */
  release(): void;
}

interface AttachmentsDeps {
  backEnd: GrowingFileRequests &
    Pick<Api["study"], "writeAttachment" | "copyAttachmentFromPath" | "pickAttachmentFiles">;
  /** Empty without an open study. */
  getStudyPath: () => string;
  getLocation: () => FileLocation;
  /** Waits until a picture can take its place at once. Never fails. */
  preparePicture: (relPath: string, studyPath: string) => Promise<void>;
}

/** Brings files into the study and their embeds into a note. */
export function createAttachments(deps: AttachmentsDeps) {
  const { backEnd, getStudyPath, getLocation, preparePicture } = deps;

  /** How many goes of files are on their way. */
  let writing = 0;

  /** Writes pasted or dropped files side by side. Their embeds stand in the files' order. */
  async function attachFiles(files: readonly File[], place: EmbedPlace): Promise<void> {
    writing++;
    let last = Promise.resolve();
    for (const file of files) last = writeAttachmentAndInsert(file, place, last);
    await last;
    writing--;
    place.release();
  }

  /** The embed waits for `earlier`, as does the end. */
  async function writeAttachmentAndInsert(
    file: File,
    place: EmbedPlace,
    earlier: Promise<void>,
  ): Promise<void> {
    const studyPath = getStudyPath();
    if (studyPath === "") return;
    const name = deriveAttachmentName(file);
    const relPath = computeRelPathForName(name, getLocation(), studyPath, place.notePath);
    await tellOfFailure(async () => {
      const written =
        file.size > SMALL_FILE_BYTES
          ? await writeLarge(file, studyPath, relPath)
          : await writeWhole(file, studyPath, relPath);
      await preparePicture(written, studyPath);
      await earlier;
      place.insertEmbedMarkup(written);
    });
    await earlier; // also after a failure, or the next embed would come before that
  }

  async function writeWhole(file: File, studyPath: string, relPath: string): Promise<string> {
    const bytes = new Uint8Array(await file.arrayBuffer());
    return (await backEnd.writeAttachment({ studyPath, relPath, bytes })).relPath;
  }

  async function writeLarge(file: File, studyPath: string, relPath: string): Promise<string> {
    const message = `Copying “${basename(relPath)}” into the study…`;
    const isSlow = file.size > SLOW_FILE_BYTES;
    const toast = isSlow ? pushToast({ kind: "info", message, timeoutMs: 0 }) : null;
    try {
      return await copyLargeFile(backEnd, studyPath, relPath, file);
    } finally {
      if (toast !== null) dismissToast(toast);
    }
  }

  /** Lets the person choose files on the disk. Their embeds follow each other on one line. */
  async function pickAndInsertAttachments(
    kind: AttachmentKind | "any",
    place: EmbedPlace,
  ): Promise<void> {
    const studyPath = getStudyPath();
    if (studyPath === "") {
      pushToast({ kind: "warning", message: "Open a study first to embed a file." });
      return place.release();
    }
    const files = await backEnd.pickAttachmentFiles(kind).catch((error) => {
      pushToast({ kind: "error", message: `Could not open file picker: ${errorText(error)}` });
      return [];
    });
    writing++;
    for (const { name, absolutePath: sourceAbsolutePath } of files) {
      await tellOfFailure(async () => {
        const wanted = sanitizeAttachmentName(name);
        const relPath = computeRelPathForName(wanted, getLocation(), studyPath, place.notePath);
        const copy = { studyPath, relPath, sourceAbsolutePath };
        const written = (await backEnd.copyAttachmentFromPath(copy)).relPath;
        await preparePicture(written, studyPath);
        place.insertEmbedMarkup(written);
      });
    }
    writing--;
    place.release();
  }

  return {
    attachFiles,
    pickAndInsertAttachments,
    /** Whether a file is still on its way. Without the page it would never arrive, or never be embedded. */
    isWriting: () => writing > 0,
  };
}

/** One file that fails keeps no other back. */
async function tellOfFailure(attach: () => Promise<void>): Promise<void> {
  try {
    await attach();
  } catch (error) {
    console.error("[attachment] write failed", error);
    pushToast({ kind: "error", message: `Attach failed: ${errorText(error)}` });
  }
}
