import { diffIndices } from "node-diff3";

/** A stretch of a list that is replaced. */
export interface Edit {
  from: number;
  to: number;
  items: string[];
}

export interface JoinedText {
  text: string;
  /** Whether lines stand in it twice, as both sides had changed the same words in them. */
  hasBothVersions: boolean;
}

/**
 * Joins two texts that were both made from `base`: what either side has written stands in it, and
 * what either has removed is gone. What both added at one place stays, mine before theirs. Where both
 * changed the same words, both versions of those lines stay, one below the other.
 */
export function joinTexts(base: string, mine: string, theirs: string): JoinedText {
  if (isLineAdded(base, theirs) && mine !== base && mine.startsWith(base) && mine !== theirs) {
    const added = theirs.slice(base.length);
    return { text: mine + betweenLines(mine, added) + added, hasBothVersions: false };
  }
  let hasBothVersions = false;
  const joinLines = (base: string[], mine: string[], theirs: string[]): string[] => {
    const text = base.join("");
    // Where a line ended with a blank one side may have gone on, and the other too, or cut the blank.
    const joined =
      joinWords(text, mine, theirs) ?? joinWords(text.replace(/[^\S\n]+$/gm, ""), mine, theirs);
    if (joined !== null) return [joined];
    hasBothVersions ||= mine.length > 0 && theirs.length > 0;
    return append([...mine], theirs, betweenLines);
  };
  const lines = join(
    splitFilledLines(base),
    splitFilledLines(mine),
    splitFilledLines(theirs),
    betweenLines,
    joinLines,
  );
  return { text: lines.join(""), hasBothVersions };
}

/**
 * Whether a line was added to a text whose last one has no break, as by `echo "Milk" >> note.md`: it then
 * stands in that one, where I may be writing on.
 */
function isLineAdded(base: string, theirs: string): boolean {
  const isOpen = base !== "" && !base.endsWith("\n");
  if (!isOpen || !theirs.startsWith(base)) return false;
  return /^[\p{L}\p{N}#>*+[-].*\n$/su.test(theirs.slice(base.length));
}

/** `null` where both sides have changed the same words. */
function joinWords(base: string, mine: string[], theirs: string[]): string | null {
  let isContested = false;
  const [myWords, theirWords] = [splitWords(mine.join("")), splitWords(theirs.join(""))];
  const words = join(splitWords(base), myWords, theirWords, betweenWords, () => {
    isContested = true;
    return [];
  });
  return isContested ? null : words.join("");
}

/**
 * Which of two texts the one found was made from: what was known, or a later one that its writer may never
 * have seen. Where it lacks what only the later one has, the answer is what both have in common: nothing
 * counts as removed then that was never there.
 */
export function findOrigin(known: string, later: string, found: string): string {
  if (known === later) return known; // as nearly always: the words of a note of 200 KB take 50 ms
  const words = splitWords(later);
  const added = listEdits(words, splitWords(known));
  const missing = listEdits(words, splitWords(found));
  const hasWord = (from: number, to: number) =>
    words.slice(from, to).some((word) => /[\p{L}\p{N}]/u.test(word));
  // A program that tidies up what was saved changes marks and blanks, and leaves the words.
  const addsWord = added.some(({ from, to }) => hasWord(from, to));
  const isUnseen = added.some((a) =>
    missing.some((b) => {
      const [from, to] = [Math.max(a.from, b.from), Math.min(a.to, b.to)];
      return addsWord ? hasWord(from, to) : from < to;
    }),
  );
  if (!isUnseen) return later;
  const removals = added.map((edit) => ({ ...edit, items: [] }));
  return applyEdits(words, removals).join("");
}

/** What turns one list into the other, in its order. */
export function listEdits(before: string[], after: string[]): Edit[] {
  // Most texts differ in few places: what is the same around them is quickly found.
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;

  const changed = diffIndices(
    before.slice(start, before.length - end),
    after.slice(start, after.length - end),
  );
  return changed.map(({ buffer1: [from, length], buffer2Content }) => ({
    from: start + from,
    to: start + from + length,
    items: buffer2Content,
  }));
}

/** Makes edits to a list that begins at `offset` of the one in which they count. */
export function applyEdits(items: string[], edits: Edit[], offset = 0): string[] {
  const result: string[] = [];
  let done = 0;
  // One by one, as a call takes only so many arguments, and `flat` is slow.
  const add = (items: string[]) => {
    for (const item of items) result.push(item);
  };
  for (const { from, to, items: newItems } of edits) {
    add(items.slice(done, from - offset));
    add(newItems);
    done = to - offset;
  }
  add(items.slice(done));
  return result;
}

/** Lines with the break that ends them, so that they put together are the text again. */
export function splitLines(text: string): string[] {
  return text.match(/[^\n]*\n|[^\n]+$/g) ?? [];
}

/**
 * The same, but blank lines belong to the line above them. By themselves each is like any other, and
 * lines between two of them would count as moved, and come to stand in the text twice.
 */
function splitFilledLines(text: string): string[] {
  return text.match(/[^\n]*\n+|[^\n]+$/g) ?? [];
}

/** Words, each with the space before it, and every other character for itself. */
export function splitWords(text: string): string[] {
  return text.match(/[^\S\n]*[\p{L}\p{M}\p{N}]+|[^\S\n]+|./gsu) ?? [];
}

/** What has to stand between two pieces that were no neighbours, so that they stay two. */
type Between = (last: string, next: string) => string;

// Only the last line of a text has no break.
const betweenLines: Between = (last) => (last.endsWith("\n") ? "" : "\n");

export const betweenWords: Between = (last, next) =>
  /[\p{L}\p{M}\p{N}]$/u.test(last) && /^[\p{L}\p{M}\p{N}]/u.test(next) ? " " : "";

/** Makes the edits of both sides to `base`. Where they overlap, `settle` has the say. */
function join(
  base: string[],
  mine: string[],
  theirs: string[],
  between: Between,
  settle: (base: string[], mine: string[], theirs: string[]) => string[],
): string[] {
  const joined: string[] = [];
  let done = 0;
  for (const region of findRegions(listEdits(base, mine), listEdits(base, theirs))) {
    const before = base.slice(region.from, region.to);
    const myItems = applyEdits(before, region.mine, region.from);
    const theirItems = applyEdits(before, region.theirs, region.from);
    append(joined, base.slice(done, region.from), between);
    if (region.theirs.length === 0 || isSameList(myItems, theirItems)) {
      append(joined, myItems, between);
    } else if (region.mine.length === 0) {
      append(joined, theirItems, between);
    } else {
      append(joined, settle(before, myItems, theirItems), between);
    }
    done = region.to;
  }
  return append(joined, base.slice(done), between);
}

interface Region {
  from: number;
  to: number;
  mine: Edit[];
  theirs: Edit[];
}

/** Puts together the edits that overlap. Those that only touch stay apart, mine before theirs. */
function findRegions(myEdits: Edit[], theirEdits: Edit[]): Region[] {
  const regions: Region[] = [];
  const edits = [
    ...myEdits.map((edit) => ({ edit, side: "mine" as const })),
    ...theirEdits.map((edit) => ({ edit, side: "theirs" as const })),
  ].sort(({ edit: a }, { edit: b }) => a.from - b.from || a.to - b.to);
  for (const { edit, side } of edits) {
    const last = regions.at(-1);
    if (last && (edit.from < last.to || isSameInsertion(last.mine[0], edit))) {
      last.to = Math.max(last.to, edit.to);
      last[side].push(edit);
    } else {
      regions.push({ from: edit.from, to: edit.to, mine: [], theirs: [], [side]: [edit] });
    }
  }
  return regions;
}

function isSameInsertion(a: Edit | undefined, b: Edit): boolean {
  return a?.from === b.from && a.to === b.to && isSameList(a.items, b.items);
}

function append(list: string[], items: string[], between: Between): string[] {
  const [last, next] = [list.at(-1), items[0]];
  if (last !== undefined && next !== undefined) {
    const gap = between(last, next);
    if (gap !== "") list.push(gap);
  }
  for (const item of items) list.push(item); // they may be more than one call takes
  return list;
}

function isSameList(a: string[], b: string[]): boolean {
  return a.length === b.length && a.every((item, i) => item === b[i]);
}
