import { realpath } from "node:fs/promises";
import { SerialQueues } from "../frame/serial-queues";
import { describeFolder, openStateFile, readState, type SyncLink } from "./study-files";
import { SyncStateKeeper } from "./sync-state";

/** What all share who sync the same folder, whatever text names it. */
export interface SyncedFolder {
  keeper: SyncStateKeeper;
  /** One for each note. */
  queues: SerialQueues;
  /** Whether the record of what has synced could not be read, so that it begins anew. */
  wasDamaged: boolean;
  /** Resolves when the state is on the disk. */
  close(): Promise<void>;
}

interface OpenFolder {
  link: SyncLink;
  keeper: SyncStateKeeper;
  queues: SerialQueues;
  wasDamaged: boolean;
  userCount: number;
}

/** By the folder's real path. */
const folders = new Map<string, OpenFolder>();
const openings = new SerialQueues();

/** Reads a folder's state unless somebody has it already. */
export async function openSyncedFolder(studyRoot: string, link: SyncLink): Promise<SyncedFolder> {
  const path = await realpath(studyRoot);
  return openings.run(path, async () => {
    const present = folders.get(path);
    const folder = present && isSameLink(present.link, link) ? present : await open(path, link);
    folder.userCount++;
    const { keeper, queues, wasDamaged } = folder;
    return {
      keeper,
      queues,
      wasDamaged,
      close: () => openings.run(path, () => leave(path, folder)),
    };
  });
}

/** Resolves when all states are on the disk. */
export async function syncStatesSettled(): Promise<void> {
  await Promise.all(Array.from(folders.values(), ({ keeper }) => keeper.save()));
}

async function open(path: string, link: SyncLink): Promise<OpenFolder> {
  const place = await describeFolder(path);
  const write = openStateFile(place, link);
  const state = await readState(place, link);
  const folder: OpenFolder = {
    link,
    keeper: new SyncStateKeeper(state ?? { version: 1, files: {}, sent: {} }, async (state) => {
      // What is still under way for another remote study must not replace this one's state.
      if (folders.get(path) === folder) await write(state);
    }),
    queues: folders.get(path)?.queues ?? new SerialQueues(),
    wasDamaged: state === null,
    userCount: 0,
  };
  folders.set(path, folder);
  return folder;
}

async function leave(path: string, folder: OpenFolder): Promise<void> {
  if (--folder.userCount > 0 || folders.get(path) !== folder) return;
  // The next one reads the file again: the folder may be another by then.
  await folder.keeper.save().finally(() => folders.delete(path));
}

function isSameLink(a: SyncLink, b: SyncLink): boolean {
  return a.apiBaseUrl === b.apiBaseUrl && a.studyId === b.studyId;
}
