/*
 * Carries a whole study between a folder and the service in one go. Both directions get their
 * parts from `open`, which joins one `NoteSync` to the local notes, the remote notes and the
 * folder's keeper and queues, and both close that folder in a `finally`. Uploading walks the
 * Markdown files on disk; pulling goes by the service's list. Failures of single notes gather in
 * `errors`, and the counts in the result are worked out from its length.
 */
import type { PullResult, SyncEvent, SyncNoteError, UploadResult } from "../../shared/sync";
import { fanOut } from "../frame/fan-out";
import { makeFolder } from "../frame/make-folder";
import { collectFiles } from "../notes/walk";
import { askAccount, type SyncCredentials } from "./account";
import { isConflictCopy } from "./conflict-names";
import { NoteSync } from "./reconcile";
import { openRemoteNotes } from "./remote-notes";
import { defaultStudyConfig, getOrCreateConfig, writeConfig } from "./study-files";
import { openStudyNotes } from "./study-notes";
import { openSyncedFolder } from "./synced-folders";

const MARKDOWN_EXT: readonly string[] = [".md", ".markdown"];

interface TransferOptions {
  studyRoot: string;
  studyId: string;
  deviceId: string;
  account: SyncCredentials;
  onEvent: (event: Omit<SyncEvent, "studyRoot">) => void;
  onRefused?: (path: string) => void;
}

/** Sends all notes of a folder. What the service has instead of one is left there, and told. */
export async function uploadStudy(options: TransferOptions): Promise<UploadResult> {
  const { sync, folder } = await open(options);
  const errors: SyncNoteError[] = [];
  try {
    await sync.forgetLostNotes();
    const paths = await walkMarkdown(options.studyRoot);
    await fanOut(paths, async (path) => {
      try {
        // A `false` isn't thrown, so it has to be turned into an error here, or the note would
        // count as uploaded.
        const isThere = await sync.upload(path);
        if (!isThere) errors.push({ path, message: "conflict during initial upload" });
      } catch (error) {
        errors.push({ path, message: messageOf(error) });
      }
    });
    // A path adds one error at most, so the subtraction holds: of 5 paths, one conflict and one
    // exception leave 3 uploaded and 2 failed.
    return {
      ok: errors.length === 0,
      uploaded: paths.length - errors.length,
      failed: errors.length,
      errors,
    };
  } finally {
    await folder.close();
  }
}

/** Brings all notes of a remote study into a folder, and links the two. */
export async function pullStudy(
  options: Omit<TransferOptions, "deviceId" | "onEvent">,
): Promise<PullResult> {
  const { studyRoot, studyId, account } = options;
  await makeFolder(studyRoot);
  await getOrCreateConfig(studyRoot); // a study without one counts as gone
  const config = {
    ...defaultStudyConfig(),
    enabled: true,
    studyId,
    apiBaseUrl: account.apiBaseUrl,
    syncServerUrl: account.syncServerUrl,
  };
  const errors: SyncNoteError[] = [];
  const { sync, there, folder } = await open({
    ...options,
    deviceId: config.deviceId,
    // Runs while the remote notes are listed as well as later, so `errors` must exist before
    // `open` is called.
    onRefused: (path) => errors.push({ path, message: "A note can't have this path here." }),
    onEvent: ({ type, path = "", detail = "" }) => {
      if (type === "error") errors.push({ path, message: detail });
    },
  });
  try {
    // What the keeper remembers is emptied before the list is fetched, so that no record of an
    // earlier link takes part in this pull.
    folder.keeper.state.files = {};
    folder.keeper.state.sent = {};
    const listed = await there.list();
    // Errors up to here belong to no listed note and mustn't lower the count below. With 10
    // listed, 2 refused before and 1 failing later, `errors` holds 3, and 10 + 2 - 3 gives 9
    // downloaded.
    const refusedCount = errors.length;
    await fanOut(Array.from(listed.keys()), (path) => sync.changedThere(path));
    // The link is written last: if listing or fetching throws, this line isn't reached. Errors
    // that were merely gathered don't prevent it.
    await writeConfig(studyRoot, config);
    return {
      ok: errors.length === 0,
      downloaded: listed.size + refusedCount - errors.length,
      failed: errors.length,
      errors,
    };
  } finally {
    await folder.close();
  }
}

/**
 * The caller owns the `folder` that comes back and has to close it, also after a failure.
 */
async function open({ studyRoot, studyId, deviceId, account, ...hooks }: TransferOptions) {
  const there = openRemoteNotes({
    studyId,
    deviceId,
    getCredentials: () => askAccount(account.apiBaseUrl),
    onRefused: hooks.onRefused,
  });
  const folder = await openSyncedFolder(studyRoot, { apiBaseUrl: account.apiBaseUrl, studyId });
  const sync = new NoteSync({
    here: openStudyNotes(studyRoot),
    there,
    keeper: folder.keeper,
    queues: folder.queues,
    deviceId,
    now: Date.now,
    onEvent: hooks.onEvent,
  });
  return { sync, there, folder };
}

/**
 * Gives paths relative to the study. Conflict copies are left out, so an upload doesn't send them
 * as notes of their own.
 */
async function walkMarkdown(studyRoot: string): Promise<string[]> {
  const notes = await collectFiles(
    studyRoot,
    ({ name, ext }) => MARKDOWN_EXT.includes(ext) && !isConflictCopy(name),
  );
  return notes.map(({ rel }) => rel);
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
