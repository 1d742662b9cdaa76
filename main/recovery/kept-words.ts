import type { LastWords } from "../../shared/recovery";
import { SerialQueue } from "../../shared/serial-queue";
import { readRecord, writeRecord } from "../frame/records";

const RECORD = "last-words.json";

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
    if (!isSame) await writeRecord(RECORD, list);
  });
}

async function readList(): Promise<LastWords[]> {
  const list = await readRecord(RECORD);
  return Array.isArray(list) ? list : [];
}
