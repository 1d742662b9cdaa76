import { Worker } from "node:worker_threads";
import { escapeRegex } from "../../../shared/markdown-text";
import { ToolError } from "./registry";

/** Some patterns never end. */
const TIME_LIMIT_MS = 2000;
/** The most matches that one call replaces. */
const MAX_MATCHES = 1000;
/**
 * By so much one call may lengthen a note. "$&" again and again costs a model a few words and makes
 * hundreds of megabytes, which no editor opens.
 */
const MAX_ADDED_CHARS = 1_000_000;

export interface ReplaceCall {
  path: string;
  find: string;
  replace: string;
  /** Whether `find` is a pattern, and "$1" in `replace` a part of what it has found. */
  regex: boolean;
  flags: string;
  caseSensitive: boolean;
}

export interface Replacement {
  count: number;
  text: string;
}

/** The pattern that finds all that a call asks for. */
export function buildRegex({ find, regex, flags, caseSensitive }: ReplaceCall): RegExp {
  if (!regex) return new RegExp(escapeRegex(find), caseSensitive ? "g" : "gi");
  if (/[^gimsuy]/.test(flags)) {
    throw new ToolError(
      `Error: invalid regex flags ${JSON.stringify(flags)}. Allowed flags: g i m s u y.`,
      "Replace failed: invalid flags",
    );
  }
  try {
    return new RegExp(find, flags.includes("g") ? flags : `${flags}g`);
  } catch (error) {
    throw new ToolError(
      `Error: invalid regex pattern ${JSON.stringify(find)}: ${(error as Error).message}.`,
      "Replace failed: invalid pattern",
    );
  }
}

/**
 * Replaces all that a pattern finds, in a thread of its own: while a pattern is searched for, nothing
 * else in its thread goes on.
 */
export async function replaceAll(
  text: string,
  pattern: RegExp,
  call: ReplaceCall,
): Promise<Replacement> {
  const { path, replace, regex } = call;
  const worker = new Worker(`(${replaceInWorker})(require("node:worker_threads"))`, {
    eval: true,
    workerData: {
      text,
      pattern,
      replace,
      isTemplate: regex,
      mostMatches: MAX_MATCHES,
      mostChars: text.length + MAX_ADDED_CHARS,
    },
  });
  let timer: NodeJS.Timeout | undefined;
  try {
    const replacement = await new Promise<WorkerAnswer>((resolve, reject) => {
      worker.once("message", resolve);
      worker.once("error", reject);
      worker.once("online", () => {
        timer = setTimeout(() => reject(tookTooLong(path)), TIME_LIMIT_MS);
      });
    });
    requireFewMatches(replacement.count, call);
    if (replacement.text === null) throw becameTooLong(path);
    return { ...replacement, text: replacement.text };
  } finally {
    clearTimeout(timer);
    void worker.terminate();
  }
}

interface WorkerAnswer {
  count: number;
  /** `null` when it has become too long. */
  text: string | null;
}

/** Runs from its source text, so it can use nothing of this file. */
function replaceInWorker({ parentPort, workerData }: typeof import("node:worker_threads")): void {
  const { text, pattern, replace, isTemplate, mostMatches, mostChars } = workerData;
  let count = 0;
  for (const _match of text.matchAll(pattern)) count++;
  // Plain text may hold dollar signs, as a formula does.
  const newText =
    count > mostMatches ? text : text.replace(pattern, isTemplate ? replace : () => replace);
  parentPort?.postMessage({ count, text: newText.length > mostChars ? null : newText });
}

function requireFewMatches(count: number, { path, regex }: ReplaceCall): void {
  if (count <= MAX_MATCHES) return;
  const [word, what] = regex ? ["pattern", "pattern"] : ["find", "text"];
  throw new ToolError(
    `Error: ${word} matched ${count} times in "${path}" (max ${MAX_MATCHES}). Refine the ${what} to be more specific.`,
    "Replace failed: too many matches",
  );
}

function becameTooLong(path: string): ToolError {
  return new ToolError(
    `Error: the replacement would make "${path}" more than ${MAX_ADDED_CHARS} characters longer. The note was not modified — use a shorter replacement.`,
    "Replace failed: text too long",
  );
}

function tookTooLong(path: string): ToolError {
  return new ToolError(
    `Error: the pattern took longer than ${TIME_LIMIT_MS / 1000} seconds in "${path}". The note was not modified — use a simpler pattern, or plain text.`,
    "Replace failed: pattern too slow",
  );
}
