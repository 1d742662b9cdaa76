import { lstat, mkdir, readdir } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import {
  buildIndex,
  flattenStudyFiles,
  type NoteIndex,
  resolveLink,
} from "../../shared/links/note-index";
import { WIKILINK_RE } from "../../shared/links/note-text";
import { isWithin, relativePath, sanitizeFilename, stripMarkdownExt } from "../../shared/paths";
import type { TopicReconcileResult, TopicRenameResult } from "../../shared/study";
import {
  pathAfterTopicRename,
  reconciledNoteName,
  TOPICS_ROOT_NAME,
  topicKey,
} from "../../shared/topic-names";
import { fanOut } from "../frame/fan-out";
import { makeFolder } from "../frame/make-folder";
import { readWhileRunning } from "../frame/quitting";
import { forgetRecord, readRecord, writeRecord } from "../frame/records";
import { indexFiles } from "../links/study-links";
import { broadcastFileContentChanged } from "../notes/content-changes";
import {
  asListed,
  assertNoCaseCollision,
  assertNotReserved,
  createUnderFreeName,
  fitFolderName,
  isMissing,
  isTaken,
  numberedNames,
} from "../notes/names";
import { readText, reviseText, writeText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { walkMarkdownFiles } from "../notes/walk";
import { findVaultRoot } from "../recovery/study-root";
import { moveAsAsked } from "./note-files";
import { mapTopicsFrontmatter, type TopicMapping } from "./topic-frontmatter";
import { listFiles } from "./tree";

/** Makes a topic's folder and hands back its path. Without a name it is called "Untitled Topic". */
export async function createTopic(studyRoot: string, name?: string): Promise<string> {
  const topicsFolder = join(studyRoot, TOPICS_ROOT_NAME);
  if (name?.trim()) {
    const topicName = sanitizeTopicName(name);
    await assertNoCaseCollision(topicsFolder, topicName);
    await makeFolder(topicsFolder);
    const path = join(topicsFolder, topicName);
    await mkdir(path);
    return asListed(path, topicsFolder);
  }
  await makeFolder(topicsFolder);
  const names = numberedNames("Untitled Topic", "");
  const path = await createUnderFreeName(topicsFolder, names, (path) => mkdir(path));
  if (path === null) throw new Error("Could not find an available name");
  return path;
}

/**
 * Renames a topic's folder, the topic in the front matter of the whole study's notes, its overview, and the
 * notes in the folder whose names begin with the topic. Links lead to these under their new names. `isBegun`
 * tells that some notes have the new name already.
 */
export async function renameTopic(
  topicPath: string,
  newName: string,
  { isBegun = false } = {},
): Promise<TopicRenameResult> {
  const oldPath = resolve(topicPath);
  const oldName = basename(oldPath);
  const parent = dirname(oldPath);
  const name = sanitizeTopicName(newName);
  if (name === oldName) return { newPath: topicPath, updatedNotes: 0, renamedFiles: 0 };
  const newPath = join(parent, name);
  const mapping: TopicMapping = (topic) => (topicKey(topic) === topicKey(oldName) ? name : null);

  // Found beforehand, so that the saves of all other notes need not wait for the rename.
  const studyRoot = await findVaultRoot(oldPath);
  const allNotes = flattenStudyFiles(await listFiles(studyRoot));
  const findNewPath = (path: string) => pathAfterTopicRename(path, oldPath, newPath);
  const renameLinks = makeLinkRenamer(buildIndex(studyRoot, allNotes), findNewPath);
  function revise(path: string, text: string): Revision | null {
    const retagged = mapTopicsFrontmatter(text, mapping);
    const isTagged = retagged !== null;
    const revised = renameLinks(path, retagged ?? text);
    return isTagged || revised !== text ? { text: revised, isTagged } : null;
  }
  const elsewhere = allNotes.map(({ path }) => path).filter((path) => !isWithin(oldPath, path));
  const revisions = await fanOut(elsewhere, (path) =>
    readWhileRunning(() => inTurn(path, () => readRevised(path, revise))),
  );
  const revisedElsewhere = elsewhere.filter((_, i) => revisions[i] !== null);

  return inTurn([oldPath, newPath, ...revisedElsewhere], async () => {
    await lstat(oldPath); // a topic that has gone fails here, before anything is changed
    await assertNoCaseCollision(parent, name, oldPath);
    const inside = await walkMarkdownFiles(oldPath);
    const notes = await fanOut([...revisedElsewhere, ...inside], async (path) => ({
      path,
      newName: basename(findNewPath(path)),
      revision: await readRevised(path, revise),
    }));
    const renamed = notes.filter(({ path, newName }) => newName !== basename(path));
    for (const { path, newName } of renamed) {
      if (!(await isTaken(join(dirname(path), newName), path))) continue;
      throw new Error(`There is a note named "${newName}" already. Rename that one first.`);
    }

    const revised = notes.filter(({ revision }) => revision !== null);
    const waysBack: (() => Promise<unknown>)[] = [];
    let isHalfRenamed = isBegun;
    let listedPath = newPath;
    await recordRenaming({ topicPath: oldPath, newName: name });
    try {
      // Before any note has its new name: until then all links lead to theirs.
      for (const { path } of revised) waysBack.unshift(await reviseNote(path, revise));
      for (const note of renamed) {
        const { path } = note;
        const renamedPath = await moveAsAsked(path, join(dirname(path), note.newName));
        note.path = renamedPath;
        waysBack.unshift(() => moveAsAsked(renamedPath, path));
      }
      listedPath = await moveAsAsked(oldPath, newPath);
      for (const note of notes) {
        if (isWithin(oldPath, note.path)) note.path = listedPath + note.path.slice(oldPath.length);
      }
      isHalfRenamed = false;
    } catch (error) {
      // Else some notes would have the new name, and the others the old one.
      for (const goBack of waysBack) {
        await goBack().catch(() => {
          isHalfRenamed = true; // a full disk may have no room for the way back either
        });
      }
      throw error;
    } finally {
      if (!isHalfRenamed) await recordRenaming(null);
      for (const { path } of revised) broadcastFileContentChanged(path);
    }
    const retagged = revised.filter(({ revision }) => revision?.isTagged);
    return { newPath: listedPath, updatedNotes: retagged.length, renamedFiles: renamed.length };
  });
}

/** The renaming of a topic that has been begun. When it could not be finished, the next start does it again. */
interface BegunRenaming {
  topicPath: string;
  newName: string;
}

const BEGUN_RENAMING = "begun-renaming.json";

/** `null` when it is over. */
async function recordRenaming(renaming: BegunRenaming | null): Promise<void> {
  try {
    if (renaming) await writeRecord(BEGUN_RENAMING, renaming);
    else await forgetRecord(BEGUN_RENAMING);
  } catch {
    // The topic is renamed all the same.
  }
}

/** Renames the topic that an earlier run has renamed in some notes only. Never fails. */
export async function finishRenaming(): Promise<void> {
  const renaming = (await readRecord(BEGUN_RENAMING)) as BegunRenaming | null;
  if (renaming === null) return;
  const { topicPath, newName } = renaming;
  try {
    await renameTopic(topicPath, newName, { isBegun: true });
  } catch (error) {
    console.warn("[study] a topic could not be renamed to the end", error);
    const isDiskFull = (error as NodeJS.ErrnoException).code === "ENOSPC";
    if (!isDiskFull) await recordRenaming(null);
  }
}

/** No link can name a note with one of these. */
const UNLINKABLE_RE = /[#[\]]/;

/** Returns what lets a note's links lead where they did, once notes have their new paths. */
function makeLinkRenamer(notes: NoteIndex, findNewPath: (path: string) => string) {
  const newPaths = notes.files.map(({ path }) => findNewPath(path));
  const newNotes = indexFiles(notes.rootPath, newPaths);
  return (path: string, text: string): string =>
    text.replace(WIKILINK_RE, (link, target: string) => {
      const note = resolveLink(target, path, notes);
      if (!note) return link;
      const newPath = findNewPath(note.path);
      const leadsThere = resolveLink(target, findNewPath(path), newNotes)?.path === newPath;
      // A note's new path may have been written by a run that was killed before it moved the note.
      if (leadsThere || newNotes.byRelativePath.has(target)) return link;
      const name = basename(newPath);
      // Where a note is called so already, the name alone may lead to that one.
      const isWay = target.includes("/") || resolveLink(name, path, notes) !== null;
      const way = isWay ? relativePath(notes.rootPath, newPath) : name;
      if (!way || UNLINKABLE_RE.test(way)) return link;
      return `[[${stripMarkdownExt(way)}${link.slice(2 + target.length)}`;
    });
}

/** What a topic's new name makes of a note's text. */
interface Revision {
  text: string;
  /** Whether the note itself belongs to the topic: others may only link to its notes. */
  isTagged: boolean;
}

/** `null` when the note stays as it is. */
type Revise = (path: string, text: string) => Revision | null;

async function readRevised(path: string, revise: Revise): Promise<Revision | null> {
  const text = await readQuietly(path);
  return text === null ? null : revise(path, text);
}

/** Returns the way back, which spares what somebody has written since. */
async function reviseNote(path: string, revise: Revise): Promise<() => Promise<unknown>> {
  let after: string | null = null;
  const before = await reviseText(path, (text) => {
    after = revise(path, text)?.text ?? null;
    return after;
  });
  return () => reviseText(path, (text) => (text === after ? before : null));
}

/**
 * Brings the notes in the topics' folders in line with them, after changes made elsewhere: notes
 * named for another topic take their folder's, and so do values of `topics` that no folder has.
 */
export async function reconcileTopics(studyRoot: string): Promise<TopicReconcileResult> {
  const topicsFolder = join(studyRoot, TOPICS_ROOT_NAME);
  const entries = await readdir(topicsFolder, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const topics = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  const knownNames = new Set(topics.map(topicKey));
  const isTopic = (name: string) => knownNames.has(topicKey(name));

  let renamedFiles = 0;
  const retagged: string[] = [];
  async function reconcileNote(oldPath: string, newPath: string, topic: string): Promise<void> {
    const isToRename = newPath !== oldPath && !(await isTaken(newPath, oldPath));
    const path = isToRename ? await moveAsAsked(oldPath, newPath) : oldPath;
    if (isToRename) renamedFiles++;
    const text = await readQuietly(path);
    const newText = text && mapTopicsFrontmatter(text, (name) => (isTopic(name) ? null : topic));
    if (!newText) return;
    retagged.push(path);
    await writeText(path, newText);
  }

  try {
    for (const topic of topics) {
      for (const path of await walkMarkdownFiles(join(topicsFolder, topic))) {
        const newPath = join(dirname(path), reconciledNoteName(basename(path), topic, isTopic));
        await inTurn([path, newPath], () => reconcileNote(path, newPath, topic));
      }
    }
  } finally {
    for (const path of retagged) broadcastFileContentChanged(path);
  }
  return { renamedFiles, updatedNotes: retagged.length };
}

function sanitizeTopicName(rawName: string): string {
  const name = fitFolderName(sanitizeFilename(rawName));
  if (name === "") throw new Error("Topic name cannot be empty");
  if (name.startsWith(".")) throw new Error("Name cannot start with a dot");
  assertNotReserved(name);
  return name;
}

/** `null` for a note that can't be read. */
function readQuietly(path: string): Promise<string | null> {
  return readText(path).catch(() => null);
}
