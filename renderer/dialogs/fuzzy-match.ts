import { compareByName } from "../../shared/by-name";
import { foldLetters } from "../../shared/fold-letters";
import { nameKey } from "../../shared/name-key";
import { stripMarkdownExt, toFileName } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";

/*
 * How the dialogs that pick a note or a file rank what they offer. The palette and the slash menu go
 * by `defaultFilter`.
 */

/** What a person may pick, as the ranking knows it. */
export interface PickerText {
  /** What the row says. */
  label: string;
  /** Where it lies; empty when that is no help to find it. */
  folder: string;
}

/** One of many that are looked through at each letter typed. */
export type RankedEntry<Entry> = PickerText & {
  entry: Entry;
  lowerLabel: string;
  foldedLabel: string;
};

/** How much a match of the folder counts beside one of the label. */
const FOLDER_SHARE = 0.25;

/**
 * How much a name without its accents and points counts beside one that is written as typed: "Élie" never
 * stands behind "Elie" for those who type the accent.
 */
export const FOLDED_SHARE = 0.5;

/**
 * How well a label answers what is typed: 1000 for the very same, less for one that begins with it,
 * holds it, or has its letters in their order. What ends at 0 or below is no match.
 */
export function scoreMatch(query: string, label: string): number {
  return scoreLower(nameKey(query), nameKey(label));
}

/** The folder part of a path. */
export function folderOf(path: string, separators = /[\\/]/): string {
  const end = path.length - (path.split(separators).at(-1)?.length ?? 0) - 1;
  return path.slice(0, Math.max(end, 0));
}

/** Sorts entries by their labels, once for all queries. */
export function prepareEntries<Entry>(
  entries: readonly Entry[],
  describe: (entry: Entry) => PickerText,
): RankedEntry<Entry>[] {
  return entries
    .map((entry) => {
      const { label, folder } = describe(entry);
      const name = toFileName(label); // other programs may have kept its signs
      return { entry, label, folder, lowerLabel: nameKey(name), foldedLabel: foldLetters(name) };
    })
    .sort((a, b) => compareByName(a.label, b.label));
}

export function prepareNotes(files: readonly StudyTreeNode[]): RankedEntry<StudyTreeNode>[] {
  return prepareEntries(files, ({ name, path }) => ({
    label: stripMarkdownExt(name),
    folder: folderOf(path),
  }));
}

/** The entries that answer a query, the best first. Equal ones stand in the order of their labels. */
export function rankEntries<Entry>(
  entries: readonly RankedEntry<Entry>[],
  query: string,
): RankedEntry<Entry>[] {
  const wanted = nameKey(query.trim());
  // What is typed may be a title, with signs that no file's name holds: "Who is my neighbour?"
  const title = nameKey(toFileName(query)) || wanted;
  const folded = foldLetters(title);
  const scoreLabel = ({ lowerLabel, foldedLabel }: RankedEntry<Entry>) => {
    const score = scoreLower(title, lowerLabel);
    return score > 0 ? score : scoreLower(folded, foldedLabel) * FOLDED_SHARE;
  };
  const folderScores = new Map<string, number>(); // many entries share one
  const scoreFolder = (folder: string) => {
    const score = folderScores.get(folder) ?? scoreLower(wanted, nameKey(folder));
    folderScores.set(folder, score);
    return wanted === "" ? 0 : score * FOLDER_SHARE;
  };
  // By their scores, which are few: so thousands of entries are neither copied nor sorted.
  const matches = new Map<number, RankedEntry<Entry>[]>();
  for (const entry of entries) {
    const score = Math.max(scoreLabel(entry), scoreFolder(entry.folder));
    if (score <= 0) continue;
    const equals = matches.get(score);
    if (equals) equals.push(entry);
    else matches.set(score, [entry]);
  }
  return Array.from(matches)
    .sort(([a], [b]) => b - a)
    .flatMap(([, equals]) => equals);
}

function scoreLower(query: string, label: string): number {
  if (query === "") return 1;
  if (label === query) return 1000;
  const place = label.indexOf(query);
  const rest = label.length - query.length;
  if (place === 0) return 500 - rest;
  if (place > 0) return 200 - place;
  return hasInOrder(query, label) ? 50 - rest : 0;
}

function hasInOrder(query: string, label: string): boolean {
  let found = 0;
  for (let i = 0; i < label.length && found < query.length; i++) {
    if (label.charCodeAt(i) === query.charCodeAt(found)) found++;
  }
  return found === query.length;
}
