import { access } from "node:fs/promises";
import { join } from "node:path";
import {
  emptyWorkspace,
  isFileOrder,
  isPersistedWorkspace,
  normalizePersistedWorkspace,
} from "../../shared/saved-layout";
import type { FileOrder, PersistedWorkspace } from "../../shared/study";
import { atomicWriteJson } from "../frame/atomic-write";
import { lookFirst } from "../frame/first-look";
import { SerialQueues } from "../frame/serial-queues";
import { WORKSPACE_DIR } from "../recovery/study-root";
import { readHiddenFile } from "./hidden-folder";
import { followMovedStudy, followRenamedNotes, nameAsListed } from "./moved-study";

const WORKSPACE_FILE = "workspace.json";
const FILE_ORDER_FILE = "file-order.json";

/** By file, so that what was asked last stays, and a read finds what was written before it. */
const queues = new SerialQueues();

/** The study's saved arrangement of tabs and panes; `null` when it has none yet. */
export async function readWorkspace(studyRoot: string): Promise<PersistedWorkspace | null> {
  const stored = await readStateFile(studyRoot, WORKSPACE_FILE);
  if (stored === null) return null;
  if (!isPersistedWorkspace(stored.value)) return emptyWorkspace();
  const layout = await followMovedStudy(normalizePersistedWorkspace(stored.value), studyRoot);
  return nameAsListed(layout, studyRoot);
}

export async function writeWorkspace(studyRoot: string, workspace: unknown): Promise<void> {
  if (!isPersistedWorkspace(workspace)) throw new Error("invalid workspace payload");
  await writeStateFile(studyRoot, WORKSPACE_FILE, () => followRenamedNotes(workspace));
}

/** The manual order of the study's folders; `null` when it has none yet. */
export async function readFileOrder(studyRoot: string): Promise<FileOrder | null> {
  const stored = await readStateFile(studyRoot, FILE_ORDER_FILE);
  if (stored === null) return null;
  return isFileOrder(stored.value) ? stored.value : {};
}

export async function writeFileOrder(studyRoot: string, order: unknown): Promise<void> {
  if (!isFileOrder(order)) throw new Error("invalid file-order payload");
  await writeStateFile(studyRoot, FILE_ORDER_FILE, () => order);
}

/** Resolves when no layout or order is waiting to be written. */
export function layoutsSettled(): Promise<void> {
  return queues.settled();
}

/** Fails when the file holds no JSON. `null` stands for no file, as the file may hold null itself. */
function readStateFile(studyRoot: string, name: string): Promise<{ value: unknown } | null> {
  const file = join(studyRoot, WORKSPACE_DIR, name);
  return queues.run(file, async () => {
    await lookFirst(studyRoot);
    const text = await readHiddenFile(file);
    return text === null ? null : { value: JSON.parse(text) };
  });
}

function writeStateFile(studyRoot: string, name: string, makeData: () => unknown): Promise<void> {
  const file = join(studyRoot, WORKSPACE_DIR, name);
  return queues.run(file, async () => {
    await lookFirst(studyRoot);
    // A study that was moved away must not come back as an empty folder.
    await access(studyRoot);
    await atomicWriteJson(file, await makeData());
  });
}
