/*
 * Connects the page's requests about a study to the functions that do the work: each "study:"
 * channel passes its arguments on, and the result goes back as the answer. Registering also starts
 * work left from before, serves the address to which pieces of growing files are posted, and tells
 * the program what to wait for before it quits. The rules for paths, digests and turns are kept in
 * the called modules and not here. Only the watching of a study joins several steps in its
 * handler.
 */
import { GROWING_FILE_PREFIX } from "../../shared/study";
import { createIpcHandler } from "../frame/ipc";
import { servePath } from "../frame/page-server";
import { finishBeforeQuit } from "../frame/quitting";
import { onAllWindowsClosed } from "../frame/windows";
import { turnsSettled } from "../notes/turns";
import { finishWrites } from "../notes/unfinished-writes";
import { resumeSync } from "../sync/registry";
import {
  copyAttachmentFromPath,
  findFiles,
  listAttachments,
  locateFiles,
  pickAttachmentFiles,
  writeAttachment,
} from "./attachments";
import { readCanvas, writeCanvas } from "./canvas-files";
import { openInDefaultApp, pickFolder, revealInFolder, saveBytesDialog } from "./desktop-requests";
import {
  discardGrowingFile,
  keepGrowingFile,
  listLeftRecordings,
  takePostedPiece,
  writeGrowingFile,
} from "./growing-files";
import {
  forgetLastWords,
  lastWordsSettled,
  listLastWords,
  renameSoonerOrLater,
  sayLateWords,
  writeLastWords,
} from "./last-words";
import {
  layoutsSettled,
  readFileOrder,
  readWorkspace,
  writeFileOrder,
  writeWorkspace,
} from "./layout-files";
import { removeLeftovers } from "./leftovers";
import {
  createFolder,
  createNote,
  createNoteAtPath,
  createNoteSeeded,
  deleteFile,
  duplicateFile,
  readFile,
  readFiles,
  writeFile,
} from "./note-files";
import { lookAtFile } from "./saving";
import { createStarterStudy } from "./starter-study";
import { createTopic, finishRenaming, reconcileTopics, renameTopic } from "./topics";
import { listCanvases, listFiles } from "./tree";
import { startTreeWatcher, stopTreeWatcher } from "./tree-watcher";

/**
 * Nothing in here is awaited, so the channels are registered in one go, while the work begun along
 * the way may still be running when this returns.
 */
export function registerStudyHandlers(): void {
  finishWrites();
  void sayLateWords();
  createIpcHandler("study:pick-folder", (_sender, isForNewStudy) => pickFolder(isForNewStudy));
  createIpcHandler("study:create-starter-study", () => createStarterStudy());
  createIpcHandler("study:list-files", (_sender, root) => listFiles(root));
  createIpcHandler("study:list-canvases", (_sender, root) => listCanvases(root));
  createIpcHandler("study:find-files", (_sender, paths) => findFiles(paths));
  createIpcHandler("study:locate-files", (_sender, paths) => locateFiles(paths));
  createIpcHandler("study:save-bytes-dialog", (_sender, req) => saveBytesDialog(req));

  createIpcHandler("study:read-file", (_sender, path) => readFile(path));
  createIpcHandler("study:read-files", (_sender, paths) => readFiles(paths));
  createIpcHandler("study:write-file", (_sender, path, text, origin) =>
    writeFile(path, text, origin),
  );
  createIpcHandler("study:look-at-file", (_sender, path) => lookAtFile(path));
  createIpcHandler("study:read-canvas", (_sender, path) => readCanvas(path));
  // A refusal is an ordinary answer and no error, so the page has to look into it before it takes
  // the canvas as saved. `origin` is the digest of what the page began with, or `null` for a new
  // file.
  createIpcHandler("study:write-canvas", (_sender, path, pieces, origin) =>
    writeCanvas(path, pieces, origin),
  );
  // `text` is what the window shows as it closes, and `texts` what that was made from, which lets
  // changes by another program be told from its own.
  createIpcHandler("study:write-last-words", (_sender, path, text, texts) =>
    writeLastWords(path, text, texts),
  );
  createIpcHandler("study:list-last-words", () => listLastWords());
  createIpcHandler("study:forget-last-words", (_sender, words) => forgetLastWords(words));
  createIpcHandler("study:create-note", (_sender, folder, text) => createNote(folder, text));
  createIpcHandler("study:create-note-at-path", (_sender, path, text) =>
    createNoteAtPath(path, text),
  );
  createIpcHandler("study:create-note-seeded", (_sender, folder, name, body) =>
    createNoteSeeded(folder, name, body),
  );
  createIpcHandler("study:create-folder", (_sender, folder) => createFolder(folder));
  // Goes through the module of the last words, unlike the deleting and duplicating below.
  createIpcHandler("study:rename-file", (_sender, path, name) => renameSoonerOrLater(path, name));
  createIpcHandler("study:delete-file", (_sender, path) => deleteFile(path));
  createIpcHandler("study:duplicate-file", (_sender, path) => duplicateFile(path));
  // Answers before the file manager has done anything. A failure there is only logged, and the
  // page doesn't hear of it.
  createIpcHandler("study:reveal-in-folder", (_sender, path) => revealInFolder(path));
  // Rejects for a path outside the allowed study roots and for a file that is gone. A file that
  // may be a program is shown in its folder, and the page isn't told of the difference.
  createIpcHandler("study:open-in-default-app", (_sender, path) => openInDefaultApp(path));

  void finishRenaming();
  createIpcHandler("study:create-topic", (_sender, root, name) => createTopic(root, name));
  createIpcHandler("study:rename-topic", (_sender, path, name) => renameTopic(path, name));
  createIpcHandler("study:reconcile-topics", (_sender, root) => reconcileTopics(root));

  createIpcHandler("study:write-attachment", (_sender, req) => writeAttachment(req));
  createIpcHandler("study:copy-attachment-from-path", (_sender, req) =>
    copyAttachmentFromPath(req),
  );
  // Pieces come in two ways, over this channel or posted to the address below, and both end in
  // `writeGrowingFile`. They differ in how a failure is told: here the call rejects, there the
  // answer has the status 400 and the message as its text.
  createIpcHandler("study:write-growing-file", (_sender, req) => writeGrowingFile(req));
  servePath(GROWING_FILE_PREFIX, takePostedPiece);
  // Once a file has its place, further pieces for its id are refused. Keeping it again gives the
  // same path, and discarding it moves the placed file to the trash.
  createIpcHandler("study:keep-growing-file", (_sender, req) => keepGrowingFile(req));
  createIpcHandler("study:discard-growing-file", (_sender, ref) => discardGrowingFile(ref));
  // More than a reading: it removes empty recordings and copies that have been silent for ten
  // seconds, and while a copy still grows it sets a timer to look again.
  createIpcHandler("study:list-left-recordings", (_sender, root) => listLeftRecordings(root));
  createIpcHandler("study:pick-attachment-files", (_sender, kind) => pickAttachmentFiles(kind));
  createIpcHandler("study:list-attachments", (_sender, root, kind) => listAttachments(root, kind));

  createIpcHandler("study:read-workspace", (_sender, root) => readWorkspace(root));
  createIpcHandler("study:write-workspace", (_sender, root, layout) =>
    writeWorkspace(root, layout),
  );
  createIpcHandler("study:read-file-order", (_sender, root) => readFileOrder(root));
  createIpcHandler("study:write-file-order", (_sender, root, order) => writeFileOrder(root, order));

  createIpcHandler("study:watch-start", async (_sender, root) => {
    // The page's answer waits for the watcher alone. If that fails, neither of the two steps below
    // begins; if one of those fails, it is logged and the study stays open.
    await startTreeWatcher(root);
    resumeSync(root).catch((error) => console.error("[sync] a study can't go on", error));
    removeLeftovers(root).catch((error) => console.warn("[study] a file was left over", error));
  });
  createIpcHandler("study:watch-stop", () => stopTreeWatcher());
  // Without a window there is no page left that could ask for the stop.
  onAllWindowsClosed(() => void stopTreeWatcher());

  // The functions are handed over and not called, so what is still pending is judged at quitting
  // and not now. Canvases and growing files take their turns through the same module as the notes.
  finishBeforeQuit("last words", lastWordsSettled);
  finishBeforeQuit("notes", turnsSettled);
  finishBeforeQuit("layouts", layoutsSettled);
}
