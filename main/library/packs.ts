import { constants } from "node:buffer";
import { readFile, rm, stat } from "node:fs/promises";
import { resolve } from "node:path";
import { createGunzip } from "node:zlib";
import {
  type InstalledPack,
  NOTES_SCHEMA,
  type PackManifest,
  type PackProgressEvent,
} from "../../shared/library";
import {
  isPackKind,
  isSafePackId,
  isSha256,
  manifestsMatch,
  safePackIdForMessages,
} from "../../shared/pack-rules";
import { invalidateTranslationCache } from "../bible/translations";
import { downloadFile } from "../frame/download";
import { runObservedOperation } from "../frame/observed-operation";
import { broadcast } from "../frame/windows";
import { invalidateLexiconCache } from "../lexicon/lexicons";
import { findInStudy } from "../study/real-places";
import { isActiveStudyRoot } from "../study/tree-watcher";
import { fetchCatalog, isAllowedPackUrl } from "./catalog";
import {
  extractNotesPack,
  type PackNotes,
  readPackNotes,
  uninstallNotesPack,
  withFolder,
} from "./pack-notes";
import {
  findInstalled,
  inRegistryTurn,
  packFilePath,
  readRegistry,
  writeRegistry,
} from "./registry";
import { isSuccess, safeFetch } from "./requests";

/** Each is a write of its own: with the usual 16 KB a Bible takes several times as long. */
const UNPACKED_PIECE_BYTES = 256 * 1024;

const DISK_FULL = "ENOSPC";

/** The running installs by pack id. */
const installs = new Map<unknown, Promise<InstalledPack>>();

/** In the order of their installation. */
export function listInstalled(): InstalledPack[] {
  return Object.values(readRegistry().packs);
}

/**
 * Installs or updates a pack of the catalog; notes go into the study. Every window hears how far it
 * is, and of a failure before the caller does. A second install of a pack joins the first.
 */
export function install(pack: PackManifest, studyRoot?: string): Promise<InstalledPack> {
  const { id, version } = pack;
  const running = installs.get(id);
  if (running) return running;
  const installing = runObservedOperation("library.install", () => installImpl(pack, studyRoot), {
    id: `${id}:${version}`,
    retryable: true,
  }).finally(() => installs.delete(id));
  installs.set(id, installing);
  return installing;
}

async function installImpl(pack: PackManifest, studyRoot: unknown): Promise<InstalledPack> {
  validateManifestShape(pack);
  await requireCatalogMatch(pack);
  const study = pack.schema === NOTES_SCHEMA ? await requireStudy(pack, studyRoot) : null;
  const notes = await downloadPack(pack, study);
  return inRegistryTurn(async (packs) => {
    const installed = await describeInstalled(pack);
    if (study !== null) installed.studyRoot = study;
    const former = findInstalled(packs, installed);
    if (study !== null && notes) {
      installed.extractedFiles = await writeNotes(pack, study, notes, {
        isNew: !former,
        otherPacks: packs.filter((other) => other !== former),
      });
      installed.targetFolder = notes.targetFolder;
    }
    packs.splice(former ? packs.indexOf(former) : packs.length, 1, installed);
    await writeRegistry(packs);
    forgetLoaded(pack);
    tell(pack, { phase: "done", progress: 1 });
    return installed;
  });
}

/**
 * Removes a pack with all that its install has made; notes from the study that is named. One that isn't
 * installed is no failure.
 */
export function uninstall(id: string, studyRoot?: string): Promise<void> {
  return inRegistryTurn(async (packs) => {
    const pack = findInstalled(packs, { id, studyRoot });
    if (!pack) return;
    if (pack.schema === NOTES_SCHEMA) await uninstallNotesPack(pack);
    const left = packs.filter((other) => other !== pack);
    const isStillUsed = left.some(({ filePath }) => filePath === pack.filePath);
    if (!isStillUsed) await rm(pack.filePath, { force: true });
    await writeRegistry(left);
    forgetLoaded(pack);
  });
}

function validateManifestShape({ id, kind, url, sha256 }: PackManifest): void {
  const isValid = isSafePackId(id) && isPackKind(kind) && isAllowedPackUrl(url) && isSha256(sha256);
  if (!isValid) refuse({ id }, "Invalid pack manifest.");
}

/** What the window sends back is compared with the catalog as it is now. */
async function requireCatalogMatch(pack: PackManifest): Promise<void> {
  const catalog = await fetchCatalog().catch((error) => {
    console.error("[library] the catalog can't be had", error);
    return refuse(pack, "Could not reach the library catalog. Try again in a moment.");
  });
  const trusted = catalog.packs.find(({ id }) => id === pack.id);
  if (!trusted) refuse(pack, "Pack is not in the catalog.");
  if (!manifestsMatch(trusted, pack)) refuse(pack, "Pack manifest does not match the catalog.");
}

/** The absolute path of the open study. */
async function requireStudy(pack: PackManifest, studyRoot: unknown): Promise<string> {
  if (typeof studyRoot !== "string" || studyRoot === "") {
    return refuse(pack, "Open a study before installing this pack.");
  }
  const folder = await stat(studyRoot).catch(() => null);
  if (!isActiveStudyRoot(studyRoot) || !folder?.isDirectory()) {
    return refuse(pack, "Study root is unavailable.");
  }
  return resolve(studyRoot);
}

/** Brings a pack's content to its place once all of it has been judged. Hands back its notes. */
async function downloadPack(pack: PackManifest, study: string | null): Promise<PackNotes | null> {
  tell(pack, { phase: "download", progress: 0 });
  const response = await safeFetch(pack.url).catch(() => refuse(pack, "Download failed."));
  if (!isSuccess(response)) {
    response.body.destroy();
    refuse(pack, "Download failed.");
  }
  const totalBytes = Number(response.headers["content-length"]);
  let notes: PackNotes | null = null;
  let hasArrived = false;
  try {
    await downloadFile({
      source: response.body,
      unpack: pack.url.endsWith(".gz")
        ? createGunzip({ chunkSize: UNPACKED_PIECE_BYTES })
        : undefined,
      target: packFilePath(pack),
      maxBytes: constants.MAX_STRING_LENGTH, // nobody could read more as one text
      onProgress(receivedBytes) {
        if (!(totalBytes > 0)) return;
        const progress = Math.min(0.95, receivedBytes / totalBytes);
        tell(pack, { phase: "download", progress });
      },
      async check({ sha256, path }) {
        hasArrived = true;
        tell(pack, { phase: "verify", progress: 0.97 });
        if (sha256 !== pack.sha256.toLowerCase()) {
          const digests = `expected ${pack.sha256}, got ${sha256}`;
          console.error(`[library] checksum mismatch for ${pack.id} (${digests})`);
          refuse(pack, "Downloaded pack failed verification.");
        }
        tell(pack, { phase: "install", progress: 0.99 });
        if (study !== null) notes = await judgeNotes(pack, path, study);
      },
    });
  } catch (error) {
    if (hasArrived) throw error;
    const { code } = error as NodeJS.ErrnoException; // what the system or the network says has one
    refuse(pack, code && code !== DISK_FULL ? "The download broke off. Try again." : error);
  }
  return notes;
}

/** Reads the notes while an earlier version still lies in the pack's place. */
async function judgeNotes(pack: PackManifest, path: string, study: string): Promise<PackNotes> {
  try {
    const notes = readPackNotes(pack, await readFile(path, "utf8"));
    const folder = await findInStudy(study, notes.targetFolder);
    if (folder === null) throw new Error("notes pack targetFolder escapes the study root");
    return await withFolder(folder, async () => notes); // fails where there can't be one
  } catch (error) {
    return refuse(pack, error);
  }
}

async function writeNotes(
  pack: PackManifest,
  study: string,
  notes: PackNotes,
  { isNew, otherPacks }: { isNew: boolean; otherPacks: InstalledPack[] },
): Promise<string[]> {
  const taken = new Set(
    otherPacks.flatMap((other) => (other.studyRoot === study && other.extractedFiles) || []),
  );
  const isOwn = (path: string) => isNew && !taken.has(path);
  try {
    return await extractNotesPack(study, notes, isOwn, (writtenFiles) => {
      const progress = 0.97 + (0.02 * writtenFiles) / notes.entryCount;
      tell(pack, { phase: "install", progress });
    });
  } catch (error) {
    return refuse(pack, error);
  }
}

async function describeInstalled(pack: PackManifest): Promise<InstalledPack> {
  const { id, kind, name, version, schema } = pack;
  const filePath = packFilePath(pack);
  const { size } = await stat(filePath); // it may have been removed since it came
  return {
    id,
    kind,
    name,
    version,
    schema,
    filePath,
    sizeBytes: size,
    installedAt: new Date().toISOString(),
  };
}

/** What was read of a translation or lexicon is out of date. */
function forgetLoaded({ kind }: Pick<InstalledPack, "kind">): void {
  if (kind === "bible") invalidateTranslationCache();
  if (kind === "lexicon") invalidateLexiconCache();
}

type Progress = PackProgressEvent extends infer Event
  ? Event extends PackProgressEvent
    ? Omit<Event, "packId">
    : never
  : never;

function tell({ id }: Pick<PackManifest, "id">, progress: Progress): void {
  broadcast("library:progress", { packId: safePackIdForMessages(id), ...progress });
}

/** Ends an install, and tells the windows why before the caller hears of it. */
function refuse(pack: Pick<PackManifest, "id">, reason: unknown): never {
  const { code, message = String(reason) } = reason as Partial<NodeJS.ErrnoException>;
  const text = code === DISK_FULL ? "The disk is full." : message;
  tell(pack, { phase: "error", progress: 0, message: text });
  throw new Error(text, { cause: reason });
}
