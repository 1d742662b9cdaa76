import { withLineEndsOf, withPlainLineEnds } from "../../../shared/line-ends";
import { ToolError } from "./registry";

// What the tools do to the text of a note, each from the old text to the new one. A passage is found
// only where the note has the very same signs, line ends included.

/**
 * Makes an edit in a note whose line ends the model hasn't seen: it is shown plain ones. What can't be found
 * as it was given is sought among those, too. The result has the note's own.
 */
export function editAsShown<Call extends object>(
  text: string,
  call: Call,
  edit: (text: string, call: Call) => string,
): string {
  if (!text.includes("\r")) return edit(text, call);
  let edited: string;
  try {
    edited = edit(text, call);
  } catch (failure) {
    const parts = Object.entries(call).map(([name, part]) => [name, withPlainLineEnds(part)]);
    try {
      edited = edit(withPlainLineEnds(text), Object.fromEntries(parts));
    } catch {
      throw failure; // it speaks of the note as it is
    }
  }
  return withLineEndsOf(text, withPlainLineEnds(edited));
}

/** The call of an edit of one passage. */
export interface EditCall {
  path: string;
  oldString: string;
  newString: string;
}

export type Position = "before" | "after";

export interface MoveCall {
  path: string;
  block: string;
  destinationAnchor: string;
  position: Position;
}

export interface InsertCall {
  path: string;
  anchor: string;
  position: Position;
  content: string;
}

export function replacePassage(text: string, { path, oldString, newString }: EditCall): string {
  const at = findOnly(text, oldString);
  if (at === "none") {
    const hint = findCloseLineHint(text, oldString);
    const advice =
      hint === null
        ? "Read the note again and use exact text."
        : `Closest line in the file is: ${JSON.stringify(hint)}. Differences are often whitespace, line endings, or smart vs. straight quotes — copy the exact bytes from the file.`;
    throw new ToolError(
      `Error: old_string not found in "${path}". ${advice}`,
      "Edit failed: text not found",
    );
  }
  if (at === "several") {
    throw new ToolError(
      `Error: old_string appears more than once in "${path}". Include more surrounding context to make the match unique.`,
      "Edit failed: ambiguous match",
    );
  }
  return text.slice(0, at) + newString + text.slice(at + oldString.length);
}

export function moveBlock(
  text: string,
  { path, block, destinationAnchor, position }: MoveCall,
): string {
  const at = findOnly(text, block);
  if (at === "none") {
    throw new ToolError(
      `Error: block not found in "${path}". The block must match the file's bytes exactly (including line endings and surrounding whitespace).`,
      "Move failed: block not found",
    );
  }
  if (at === "several") {
    throw new ToolError(
      `Error: block appears more than once in "${path}". Include more surrounding context (a leading line or sibling word) to make the match unique.`,
      "Move failed: ambiguous block",
    );
  }
  if (block.includes(destinationAnchor)) {
    throw new ToolError(
      "Error: destination_anchor is inside the block being moved. Pick an anchor outside the block (a sibling line or surrounding heading).",
      "Move failed: anchor inside block",
    );
  }
  const rest = text.slice(0, at) + text.slice(at + block.length);
  const anchorAt = findOnly(rest, destinationAnchor);
  if (anchorAt === "none") {
    throw new ToolError(
      `Error: destination_anchor not found in "${path}" after the block is removed. Read the note and pick an anchor that exists OUTSIDE the block.`,
      "Move failed: anchor not found",
    );
  }
  if (anchorAt === "several") {
    throw new ToolError(
      `Error: destination_anchor appears more than once in "${path}" after the block is removed. Use a more specific anchor (e.g. include the heading marker like "## Conclusion").`,
      "Move failed: ambiguous anchor",
    );
  }
  return place(rest, anchorAt, destinationAnchor, position, block);
}

export function insertAtAnchor(
  text: string,
  { path, anchor, position, content }: InsertCall,
): string {
  const at = findOnly(text, anchor);
  if (at === "none") {
    throw new ToolError(
      `Error: anchor not found in "${path}". The anchor must match the file's bytes exactly. If you saw it earlier, the file has changed since — call read_note to refresh.`,
      "Insert failed: anchor not found",
    );
  }
  if (at === "several") {
    throw new ToolError(
      `Error: anchor appears more than once in "${path}". Use a more specific anchor (e.g. include the heading marker like "## Conclusion").`,
      "Insert failed: ambiguous anchor",
    );
  }
  return place(text, at, anchor, position, content);
}

/** Where a passage stands. What overlaps its first place is no second one. */
function findOnly(text: string, passage: string): number | "none" | "several" {
  const first = text.indexOf(passage);
  if (first < 0) return "none";
  return text.includes(passage, first + passage.length) ? "several" : first;
}

/** Puts a text beside an anchor, on a line of its own as seen from there. The other side stays as it is. */
function place(
  text: string,
  anchorAt: number,
  anchor: string,
  position: Position,
  added: string,
): string {
  const at = position === "after" ? anchorAt + anchor.length : anchorAt;
  const [head, tail] = [text.slice(0, at), text.slice(at)];
  const [above, below] = position === "after" ? [head, added] : [added, tail];
  const lineFeed = above.endsWith("\n") || below.startsWith("\n") ? "" : "\n";
  return position === "after" ? head + lineFeed + added + tail : head + added + lineFeed + tail;
}

const MIN_HINT_CHARS = 3;
const MIN_PART_CHARS = 8;

/** The line of a note that is most like the first one of a text which isn't there. */
function findCloseLineHint(text: string, searched: string): string | null {
  const target = withSingleBlanks(
    searched.split("\n").find((line) => line.trim() !== "") ?? searched,
  );
  if (target.length < MIN_HINT_CHARS) return null;

  const lines = text.split("\n").map((line) => ({ line, words: withSingleBlanks(line) }));
  const equal = lines.find(({ words }) => words === target);
  if (equal) return equal.line;
  const leastLength = Math.min(target.length, MIN_PART_CHARS);
  // In a long target most lines are not even sought: their beginnings stand nowhere in it.
  const beginnings = new Set(
    Array.from({ length: target.length }, (_, i) => target.slice(i, i + leastLength)),
  );
  const isPart = (words: string) =>
    beginnings.has(words.slice(0, leastLength)) && target.includes(words);
  let longest: { line: string | null; length: number } = { line: null, length: leastLength - 1 };
  for (const { line, words } of lines) {
    if (words.length <= longest.length) continue;
    if (words.includes(target) || isPart(words)) longest = { line, length: words.length };
  }
  return longest.line;
}

function withSingleBlanks(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}
