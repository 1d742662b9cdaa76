import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { LastWords } from "../../shared/recovery";
import { SerialQueue } from "../../shared/serial-queue";
import { atomicWriteJson } from "../frame/atomic-write";
import { appFolders } from "../frame/folders";

/** Steps that read or change the list. */
const steps = new SerialQueue();

/** Which snapshots hold what closing windows could not write, the oldest first. */
export function readKeptWords(): Promise<LastWords[]> {
  return steps.run(readList);
}

/** Changes the list. One whose entries are the same as before isn't written. */
export function changeKeptWords(change: (list: LastWords[]) => LastWords[]): Promise<void> {
  return steps.run(async () => {
    const before = await readList();
    const list = change(before);
    const isSame = list.length === before.length && list.every((words, i) => words === before[i]);
    if (!isSame) await atomicWriteJson(listPath(), list);
  });
}

async function readList(): Promise<LastWords[]> {
  try {
    const list: unknown = JSON.parse(await readFile(listPath(), "utf8"));
    return Array.isArray(list) ? list : [];
  } catch {
    return []; // as nearly always
  }
}

function listPath(): string {
  return join(appFolders().userData, "last-words.json");
}
