import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";

/** By path, what hasn't been answered yet. */
const questions = new Map<string, Promise<Stats | null>>();

/**
 * What is at a path, `null` for nothing. Whoever is about to read much there asks this first: a disk that
 * doesn't answer keeps a thread for each question, and with four of them no other disk is read either. Here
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
