import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import { SerialQueue } from "../../shared/serial-queue";

/** A share that is away answers after minutes, if at all. */
const ANSWER_MS = 500;
/** Each keeps one of the threads that read all files of the program. */
const MOST_SILENT_DISKS = 2;

/** By path, what hasn't been answered yet. */
const questions = new Map<string, Promise<Stats | null>>();

/**
 * What is at a path, `null` for nothing. Whoever is about to read much there asks this first: a disk that
 * doesn't answer keeps a thread for each question, and without any left no other disk is read either. Here
 * all who ask for one path wait for one answer.
 */
export function lookFirst(path: string): Promise<Stats | null> {
  const asked = questions.get(path);
  if (asked) return asked;
  const question = stat(path)
    .catch(() => null)
    .finally(() => questions.delete(path));
  questions.set(path, question);
  return question;
}

/** Disks are asked one after another. */
const turns = new SerialQueue();
/** Paths whose disks haven't answered yet, with the disk's number where that is known. */
const unanswered = new Map<string, number | undefined>();

/** The same for whoever can do without it: `undefined` as long as the disk doesn't answer. */
export function lookBriefly(path: string, dev?: number): Promise<Stats | null | undefined> {
  return turns.run(async () => {
    if (isSilent(path, dev) || unanswered.size >= MOST_SILENT_DISKS) return undefined;
    unanswered.set(path, dev);
    const answer = lookFirst(path).finally(() => unanswered.delete(path));
    return Promise.race([answer, sleep(ANSWER_MS, undefined, { ref: false })]);
  });
}

/** Whether the disk has been asked for the path, or for another one on it, and still says nothing. */
export function isSilent(path: string, dev?: number): boolean {
  return Array.from(unanswered).some(
    ([otherPath, otherDev]) => otherPath === path || (dev !== undefined && otherDev === dev),
  );
}
