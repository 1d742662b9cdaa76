import type { Api } from "../../../shared/bridge-contract";
import { basename } from "../../../shared/paths";
import type { RecentStudy } from "../../../shared/study";
import { Store } from "../../stores/store";
import { followRenamedStudies } from "./study-items";

const MAX_RECENTS = 20;

/** Where earlier versions kept the list, in the window's local storage. */
const LAST_VAULT_KEY = "quillmarsh:lastVault";
const LEGACY_KEYS = ["quillmarsh:recentStudies", "quillmarsh:recentVaults", LAST_VAULT_KEY];

/**
 * The window's copy of the recent studies, newest first; `null` until they have been read. A change is
 * always made to the list that has just been read: a folder may have got another name since, and
 * another page opened a study.
 */
export class Recents extends Store<RecentStudy[] | null> {
  #backEnd: Api["recents"];
  #storage: Storage;
  #lastChange: Promise<void> = Promise.resolve();

  constructor(backEnd: Api["recents"], storage: Storage) {
    super(null);
    this.#backEnd = backEnd;
    this.#storage = storage;
  }

  async load(): Promise<RecentStudy[]> {
    try {
      const list = await readRecents(this.#backEnd, this.#storage);
      followRenamedStudies(this.#storage, list);
      this.setState(list);
      return list;
    } catch (error) {
      this.setState(this.getState() ?? []); // nobody waits for them any longer
      throw error;
    }
  }

  /** Makes a new list from the current one and stores it. */
  change(update: (list: RecentStudy[]) => RecentStudy[]): Promise<void> {
    const change = this.#lastChange.then(async () => {
      const before = await this.load();
      const list = update(before);
      this.setState(list);
      await this.#backEnd.write(list);
      // What was kept of a study that has just been opened may lie where its folder was before.
      if (list.some((study) => !before.includes(study))) await this.load();
    });
    this.#lastChange = change.catch(() => {});
    return change;
  }
}

/** The list with the study first, as it has just been opened. */
export function touchRecent(list: RecentStudy[], path: string): RecentStudy[] {
  const entry = { name: basename(path), path, lastOpenedAt: Date.now() };
  return [entry, ...removeRecent(list, path)].slice(0, MAX_RECENTS);
}

/** Whether a study's folder is no more where it was opened: renamed, moved or deleted. */
export function hasGone(list: readonly RecentStudy[], path: string): boolean {
  const isThere = list.some((study) => study.path === path && !study.missing);
  return !isThere && list.some((study) => study.path === path || study.formerPath === path);
}

export function removeRecent(list: RecentStudy[], path: string): RecentStudy[] {
  return list.filter((entry) => entry.path !== path);
}

async function readRecents(backEnd: Api["recents"], storage: Storage): Promise<RecentStudy[]> {
  const list = await backEnd.read();
  if (list.length > 0) return list.slice(0, MAX_RECENTS);
  return drainLocalStorage(storage, backEnd);
}

/** Moves the list of an earlier version out of local storage. It leaves only once it is stored. */
async function drainLocalStorage(
  storage: Storage,
  backEnd: Api["recents"],
): Promise<RecentStudy[]> {
  const found = findLegacyRecents(storage);
  if (!found) return [];
  if (found.length > 0) await backEnd.write(found);
  for (const key of LEGACY_KEYS) storage.removeItem(key);
  return found;
}

/** `null` when there is nothing to move. */
function findLegacyRecents(storage: Storage): RecentStudy[] | null {
  let found: RecentStudy[] | null = null;
  for (const key of LEGACY_KEYS) {
    const text = readItem(storage, key);
    if (!text) continue;
    const value = parseJson(text);
    if (Array.isArray(value)) {
      found = value.filter(isRecentStudy).slice(0, MAX_RECENTS);
      if (found.length > 0) return found;
    } else if (value === undefined && key === LAST_VAULT_KEY) {
      return touchRecent([], text); // a bare path
    }
  }
  return found;
}

function readItem(storage: Storage, key: string): string | null {
  try {
    return storage.getItem(key);
  } catch {
    return null;
  }
}

/** `undefined` when the text is no JSON. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isRecentStudy(value: unknown): value is RecentStudy {
  if (typeof value !== "object" || value === null) return false;
  const { name, path, lastOpenedAt } = value as Record<string, unknown>;
  return (
    typeof name === "string" &&
    typeof path === "string" &&
    path !== "" &&
    typeof lastOpenedAt === "number"
  );
}
