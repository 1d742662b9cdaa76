import { lstat, readdir, readFile, rm, rmdir } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import type { InstalledPack, PackManifest } from "../../shared/library";
import { hasAllowedNotesExt, isNotesPayload } from "../../shared/pack-rules";
import { isMarkdownName, isSamePath, isWithin } from "../../shared/paths";
import { safeRelativePath } from "../../shared/safe-relative-path";
import { atomicWriteFile, readTemporaryName } from "../frame/atomic-write";
import { makeFolder } from "../frame/make-folder";
import { desktop } from "../host/types";
import { withoutMark } from "../notes/byte-order-mark";
import { isMissing } from "../notes/names";
import { replaceText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { exists, findInStudy } from "../study/real-places";

/** As each takes a block of the disk, however little it says. */
const MOST_FILES = 100_000;
/** Each level is looked up for every note below it. */
const MOST_LEVELS = 30;
/** Written or removed side by side. */
const FILES_AT_ONCE = 25;
/** What a disk says of a name that it can't have, and of one below a file. */
const NO_PLACE_CODES = [
  "ENOENT",
  "ENAMETOOLONG",
  "ENOTDIR",
  "EEXIST", // for "ENOTDIR" on Windows, where the folder is to be made
  "EINVAL",
  "ERR_INVALID_ARG_VALUE",
];

/** What a notes pack brings into a study. */
export interface PackNotes {
  targetFolder: string;
  files: PackFile[];
  /** How many the pack names, with those that may not lie in a study. */
  entryCount: number;
}

interface PackFile {
  /** Relative to the study, with "/" between the segments. */
  path: string;
  /** What the file is to say, to the last sign. */
  content: string;
}

/** Where a pack's own path leads in a study. `null` for what leads out of it, too deep, or is hidden. */
export function packPath(value: unknown): string | null {
  const path = safeRelativePath(value);
  const names = path?.split("/") ?? [];
  return names.length > MOST_LEVELS || names.some(isForbiddenName) ? null : path;
}

/**
 * Hidden folders hold the settings of programs. Windows also knows them as "QUILLM~1", and takes what
 * follows a colon for a hidden part of another file.
 */
function isForbiddenName(name: string): boolean {
  return name.startsWith(".") || (process.platform === "win32" && /~\d|:/.test(name));
}

/** The files of a notes pack that may lie in a study. Fails when its content is something else. */
export function readPackNotes(
  { id, targetFolder }: Pick<PackManifest, "id" | "targetFolder">,
  payload: string,
): PackNotes {
  const folder = packPath(targetFolder);
  if (folder === null) throw new Error(`notes pack ${id} has invalid or missing targetFolder`);
  const content: unknown = JSON.parse(payload);
  if (!isNotesPayload(content)) {
    throw new Error(`notes pack ${id} payload does not match notes-v1 schema`);
  }
  const entries = Object.entries(content.files);
  if (entries.length > MOST_FILES) throw new Error(`notes pack ${id} holds too many files`);
  const files = entries.flatMap(([name, text]) => {
    const path = packPath(name);
    if (path === null || !hasAllowedNotesExt(path)) return [];
    return { path: `${folder}/${path}`, content: isMarkdownName(path) ? withoutMark(text) : text };
  });
  return { targetFolder: folder, files, entryCount: entries.length };
}

/**
 * Writes the notes of a pack into a study, but over nothing that is there. Returns the paths of those
 * that count as made by this install: `isOwn` says which may, although they lie there already and say
 * what the pack says, as an install that was cut short has left them.
 */
export async function extractNotesPack(
  studyRoot: string,
  { targetFolder, files }: PackNotes,
  isOwn: (path: string) => boolean,
  onWritten: (writtenFiles: number) => void,
): Promise<string[]> {
  let writtenFiles = 0;
  const reached = new Map<string, Promise<boolean>>();
  /** Whether a folder lies in the study on the disk, too: a link may lead out of it. */
  function isReached(folder: string): Promise<boolean> {
    const answer =
      reached.get(folder) ?? findInStudy(studyRoot, folder).then((path) => path !== null);
    reached.set(folder, answer);
    return answer;
  }
  await removeHalfWritten(studyRoot, files, isReached);
  const created = await withFolder(join(studyRoot, targetFolder), () =>
    inBatches(files, async (file) => {
      const outcome = await extractFile(studyRoot, file, isReached);
      if (outcome === "written" && ++writtenFiles % 25 === 0) onWritten(writtenFiles);
      return outcome === "written" || (outcome === "same" && isOwn(file.path)) ? [file.path] : [];
    }),
  );
  return created.flat();
}

/** Runs a step that needs a folder. Of what had to be made for it, nothing stays that is empty then. */
export async function withFolder<Result>(
  folder: string,
  step: () => Promise<Result>,
): Promise<Result> {
  let missing: string | null = null;
  for (let way = folder; !(await exists(way)); way = dirname(way)) missing = way;
  try {
    await makeFolder(folder);
    return await step();
  } finally {
    if (missing !== null) await removeEmptyFolders(missing);
  }
}

async function removeEmptyFolders(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    if (entry.isDirectory()) await removeEmptyFolders(join(folder, entry.name));
  }
  await inTurn(folder, () => rmdir(folder)).catch(() => {}); // something is in it
}

/** After a failure nothing more is begun, and nothing still runs. */
async function inBatches<Item, Result>(
  items: readonly Item[],
  step: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (let i = 0; i < items.length; i += FILES_AT_ONCE) {
    const outcomes = await Promise.allSettled(items.slice(i, i + FILES_AT_ONCE).map(step));
    for (const outcome of outcomes) {
      if (outcome.status === "rejected") throw outcome.reason;
      results.push(outcome.value);
    }
  }
  return results;
}

/** An install that was cut short may have left files under the names they have until they are whole. */
async function removeHalfWritten(
  studyRoot: string,
  files: PackFile[],
  isReached: (folder: string) => Promise<boolean>,
): Promise<void> {
  const names = new Map<string, string[]>();
  for (const { path } of files) {
    const folder = dirname(path);
    const others = names.get(folder) ?? [];
    others.push(basename(path));
    names.set(folder, others);
  }
  for (const [folder, ownNames] of names) {
    if (!(await isReached(folder))) continue;
    const place = join(studyRoot, folder);
    await inTurn(place, async () => {
      for (const name of await readdir(place).catch(() => [])) {
        const beginning = readTemporaryName(name);
        if (beginning !== null && ownNames.some((own) => own.startsWith(beginning))) {
          await rm(join(place, name), { force: true });
        }
      }
    });
  }
}

/** "same" tells that the file was there and says what the pack says, "taken" that it says other things. */
function extractFile(
  studyRoot: string,
  { path, content }: PackFile,
  isReached: (folder: string) => Promise<boolean>,
): Promise<"written" | "same" | "taken"> {
  const target = join(studyRoot, path);
  return inTurn(target, async () => {
    try {
      const found = await lstat(target);
      const isSame = found.isFile() && (await saysExactly(target, content));
      return isSame ? "same" : "taken";
    } catch (error) {
      if (!isNoPlace(error)) throw error;
      if (!isMissing(error)) return "taken";
    }
    if (!(await isReached(dirname(path)))) return "taken";
    try {
      await (isMarkdownName(path) ? replaceText : atomicWriteFile)(target, content);
    } catch (error) {
      if (isNoPlace(error)) return "taken";
      throw error;
    }
    return "written";
  });
}

/** Whether a file could not be read or made as its name can't be had there. */
function isNoPlace(error: unknown): boolean {
  return NO_PLACE_CODES.includes((error as NodeJS.ErrnoException).code ?? "");
}

async function saysExactly(path: string, content: string): Promise<boolean> {
  return (await readFile(path)).equals(Buffer.from(content));
}

/**
 * Takes the notes of a pack out of their study, and the folders that are empty then. What the person
 * has changed goes to the system's trash.
 */
export async function uninstallNotesPack(pack: InstalledPack): Promise<void> {
  const { studyRoot, extractedFiles } = pack;
  if (studyRoot === undefined || !extractedFiles) return;
  const contents = await readContents(pack);
  const folders = new Set<string>();
  await inBatches(extractedFiles, async (listed) => {
    const path = safeRelativePath(listed);
    if (path === null) return;
    const target = join(studyRoot, path);
    await inTurn(target, () => removeFile(target, contents.get(path)));
    folders.add(dirname(target));
  });
  for (const folder of folders) await removeEmptyDirsUp(studyRoot, folder);
}

/** What the pack's files said when they were new. Where that can't be told, each counts as changed. */
async function readContents(pack: InstalledPack): Promise<Map<string, string>> {
  try {
    const { files } = readPackNotes(pack, await readFile(pack.filePath, "utf8"));
    return new Map(files.map(({ path, content }) => [path, content]));
  } catch (error) {
    console.error(`[library] the content of ${pack.id} can't be read`, error);
    return new Map();
  }
}

async function removeFile(path: string, content: string | undefined): Promise<void> {
  const found = await lstat(path).catch((error) => {
    if (isMissing(error) || error.code === "ENOTDIR") return null;
    throw error;
  });
  if (!found?.isFile()) return; // gone, or something of the person's has its name
  if (content !== undefined && (await saysExactly(path, content))) await rm(path, { force: true });
  else await desktop().moveToTrash(path);
}

/** Removes a folder of a study if it is empty, then the one above it, and so on. */
export async function removeEmptyDirsUp(studyRoot: string, folder: string): Promise<void> {
  const root = resolve(studyRoot);
  let current = resolve(folder);
  while (isWithin(root, current) && !isSamePath(root, current)) {
    const isRemoved = await inTurn(current, () => rmdir(current)).then(
      () => true,
      () => false,
    );
    if (!isRemoved) return;
    current = dirname(current);
  }
}
