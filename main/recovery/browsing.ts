import { basename } from "node:path";
import { parseFrontmatter } from "../../shared/front-matter";
import type { SnapshotFileSummary, SnapshotSummary } from "../../shared/recovery";
import { fanOut } from "../frame/fan-out";
import { parseEntry, readJsonlEntries, readLastEntry, readLines, readTs } from "./snapshot-lines";
import { decodeRelPath, jsonlPath, listSnapshotFiles, vaultDir } from "./snapshot-paths";
import { fromNearestStudy, resolveSafeVaultRelPath } from "./study-root";

const PREVIEW_LENGTH = 120;

/** The snapshots of a note, the latest first. */
export async function listForFileImpl(
  studyRoot: string,
  relativePath: string,
): Promise<SnapshotSummary[]> {
  const summaries: SnapshotSummary[] = [];
  const file = await findSnapshots(studyRoot, relativePath);
  for await (const { ts, hash, content } of readJsonlEntries(file)) {
    summaries.push({
      ts,
      hash,
      byteSize: Buffer.byteLength(content),
      // All of a note's snapshots begin with the same properties.
      preview: previewOf(content.slice(parseFrontmatter(content).end)) || previewOf(content),
    });
  }
  return summaries.reverse();
}

/** The text that a note had at the time; `null` when there is no snapshot of exactly that time. */
export async function getSnapshotImpl(
  studyRoot: string,
  relativePath: string,
  ts: string,
): Promise<string | null> {
  for await (const line of readLines(await findSnapshots(studyRoot, relativePath))) {
    const entry = readTs(line) === ts ? parseEntry(line) : null;
    if (entry) return entry.content;
  }
  return null;
}

/** The notes of a study that have snapshots, those with the latest first. */
export async function listFilesWithSnapshotsImpl(
  studyRoot: string,
): Promise<SnapshotFileSummary[]> {
  const files = await listSnapshotFiles(vaultDir(studyRoot));
  const summaries = await fanOut(files, (file) => summarize(file).catch(() => null));
  return summaries
    .filter((summary) => summary !== null)
    .sort((a, b) => (a.latestTs === b.latestTs ? 0 : a.latestTs < b.latestTs ? 1 : -1));
}

async function findSnapshots(studyRoot: string, relativePath: string): Promise<string> {
  const note = resolveSafeVaultRelPath(studyRoot, relativePath);
  const { root, relativePath: path } = note
    ? await fromNearestStudy(note)
    : { root: studyRoot, relativePath };
  return jsonlPath(root, path);
}

/** `null` when there is no snapshot in the file. */
async function summarize(file: string): Promise<SnapshotFileSummary | null> {
  let snapshotCount = 0;
  for await (const line of readLines(file)) if (readTs(line) !== null) snapshotCount += 1;
  const last = await readLastEntry(file);
  if (!last) return null;
  const relativePath = last.relativePath ?? decodeRelPath(basename(file));
  return { relativePath, snapshotCount, latestTs: last.ts };
}

/** The beginning of a text on one line. */
function previewOf(content: string): string {
  let preview = "";
  for (const [word] of content.matchAll(/\S+/g)) {
    preview += preview === "" ? word : ` ${word}`;
    if (preview.length >= PREVIEW_LENGTH) break;
  }
  return preview.slice(0, PREVIEW_LENGTH);
}
