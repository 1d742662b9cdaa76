import { basename, join, resolve, sep } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type FSWatcher, watch } from "chokidar";
import {
  extensionOf,
  isCanvasName,
  isMarkdownName,
  isSamePath,
  isWithin,
} from "../../shared/paths";
import { SerialQueue } from "../../shared/serial-queue";
import { forgetNamesakes } from "../assets/namesakes";
import { readTemporaryName } from "../frame/atomic-write";
import { lookBriefly, lookFirst } from "../frame/first-look";
import { watchOptions } from "../frame/watching";
import { broadcast } from "../frame/windows";
import { linkIndex } from "../links/service";
import { announceForeignChange } from "../notes/content-changes";
import { isIgnoredName } from "../notes/walk";
import { classifyAttachmentKind } from "./attachments";

const TREE_WATCHER_DEBOUNCE_MS = 150;
/** Another program may take its time over a picture or a recording. */
const ATTACHMENT_QUIET_MS = 300;
/** How soon to ask again whether a disk is back. */
const RETURN_MS = 1000;

/** Starts and stops run one after another, or a watcher could be left that nobody closes. */
const changes = new SerialQueue();
/** Ends when something else is asked for: a watcher that isn't ready yet is then not waited for. */
let lastRequest = new AbortController();

let treeWatcher: FSWatcher | null = null;
/** Exactly as the window gave it, as it compares the events with its own text. */
let treeWatcherRoot: string | null = null;
let treeWatcherTimer: NodeJS.Timeout | undefined;
/** By the path of an attachment that has changed a moment ago. */
const attachmentTimers = new Map<string, NodeJS.Timeout>();

/**
 * Watches a study in place of any earlier one. Resolves when the watcher is ready: it does not
 * report what changed before.
 */
export function startTreeWatcher(studyRoot: string): Promise<void> {
  if (treeWatcher && treeWatcherRoot === studyRoot) return changes.settled(); // a page is back
  const { signal } = beginRequest();
  return changes.run(async () => {
    await closeTreeWatcher();
    if (!signal.aborted) await openTreeWatcher(studyRoot, signal);
  });
}

export function stopTreeWatcher(): Promise<void> {
  beginRequest();
  return changes.run(closeTreeWatcher);
}

/** Whether this is the study that is being watched, however its path is written. */
export function isActiveStudyRoot(candidate: unknown): boolean {
  if (typeof candidate !== "string" || candidate === "" || treeWatcherRoot === null) return false;
  return resolve(candidate) === resolve(treeWatcherRoot);
}

function beginRequest(): AbortController {
  lastRequest.abort();
  lastRequest = new AbortController();
  // From here on nothing is said about the study that was watched.
  treeWatcherRoot = null;
  clearTimeout(treeWatcherTimer);
  for (const timer of attachmentTimers.values()) clearTimeout(timer);
  attachmentTimers.clear();
  return lastRequest;
}

async function openTreeWatcher(studyRoot: string, signal: AbortSignal): Promise<void> {
  // Without a separator at its end a root that is a link itself would not be followed either.
  const root = join(studyRoot, sep);
  // Not waited for: a silent disk would keep all other studies waiting in the queue.
  const looking = lookFirst(studyRoot);
  const isIgnored = (path: string) =>
    !isWithin(root, path) || // all that is beside the study, once the folder above it has gone
    (isUnwatchedName(basename(path)) && !isSamePath(path, studyRoot));
  const watcher = watch(root, {
    ignoreInitial: true,
    followSymlinks: false, // or a link to a large folder is watched whole
    ...watchOptions(root, isIgnored),
  });
  treeWatcher = watcher;
  treeWatcherRoot = studyRoot;
  for (const event of ["add", "addDir", "unlink", "unlinkDir"] as const) {
    watcher.on(event, () => {
      if (treeWatcherRoot === studyRoot) scheduleTreeChange();
    });
  }
  let isChecking = false;
  const checkDisk = async () => {
    if (isChecking) return;
    isChecking = true;
    const disk = (await looking)?.dev;
    if (await hasDiskReturned(studyRoot, disk, signal)) await reopenTreeWatcher(studyRoot, signal);
    isChecking = false;
  };
  watcher.on("unlink", checkDisk).on("unlinkDir", checkDisk);
  watcher.on("add", (path) => {
    forgetNamesakes();
    if (treeWatcherRoot === studyRoot && isAttachmentName(path)) announceWhenQuiet(path);
  });
  watcher.on("change", (path) => {
    if (isMarkdownName(path) || isCanvasName(path)) void announceForeignChange(path);
    else if (treeWatcherRoot === studyRoot && isAttachmentName(path)) announceWhenQuiet(path);
  });
  watcher.on("error", (error) => console.error("[study] tree watcher error", error));

  const isReady = new Promise<void>((resolve) => {
    watcher.on("ready", resolve);
    signal.addEventListener("abort", () => resolve());
  });
  // The links needn't wait for the watcher, which looks at every file before it is ready.
  Promise.all([linkIndex.start(studyRoot, watcher), isReady])
    .then(async () => {
      if (!signal.aborted) await linkIndex.catchUp();
    })
    .catch((error) => {
      console.error("[study] link-index initial build failed", error);
    });
  await isReady;
}

/**
 * Whether it was the study's disk that took its files along, and is there again. The watcher hears nothing of
 * what comes back: another folder lay at the path meanwhile, or none.
 */
async function hasDiskReturned(
  studyRoot: string,
  disk: number | undefined,
  signal: AbortSignal,
): Promise<boolean> {
  const away = await lookBriefly(studyRoot);
  if (away === undefined || away?.dev === disk) return false;
  let found: typeof away | undefined = away;
  while (!signal.aborted && (found === undefined || found?.dev === away?.dev)) {
    await sleep(RETURN_MS, undefined, { ref: false });
    found = await lookBriefly(studyRoot);
  }
  return true;
}

function reopenTreeWatcher(studyRoot: string, signal: AbortSignal): Promise<void> {
  return changes.run(async () => {
    if (signal.aborted) return;
    await closeTreeWatcher();
    await openTreeWatcher(studyRoot, signal);
    scheduleTreeChange();
  });
}

/** When a file vanishes that the watcher doesn't know, it looks at all in its folder again. */
function isUnwatchedName(name: string): boolean {
  return isIgnoredName(name) || readTemporaryName(name) !== null;
}

async function closeTreeWatcher(): Promise<void> {
  const watcher = treeWatcher;
  treeWatcher = null;
  linkIndex.stop();
  await watcher?.close().catch((error) => {
    console.error("[study] tree watcher close failed", error);
  });
}

function isAttachmentName(path: string): boolean {
  return classifyAttachmentKind(extensionOf(path).toLowerCase()) !== null;
}

function announceWhenQuiet(path: string): void {
  clearTimeout(attachmentTimers.get(path));
  const announce = () => {
    attachmentTimers.delete(path);
    void announceForeignChange(path);
  };
  attachmentTimers.set(path, setTimeout(announce, ATTACHMENT_QUIET_MS));
}

/** A burst of changes is told once, when it has been quiet for a moment. */
function scheduleTreeChange(): void {
  clearTimeout(treeWatcherTimer);
  treeWatcherTimer = setTimeout(() => {
    if (treeWatcherRoot !== null) broadcast("study:tree-changed", treeWatcherRoot);
  }, TREE_WATCHER_DEBOUNCE_MS);
}
