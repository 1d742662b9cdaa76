import { type Edit, listEdits, splitLines, splitWords } from "../../shared/join-texts";
import type { TextChange } from "./editor-port";

/** The words that have to change to turn one text into the other: carets beside them stay. */
export function listDifferences(before: string, after: string): TextChange[] {
  const lines = splitLines(before);
  return locate(lines, listEdits(lines, splitLines(after))).flatMap(({ from, to, insert }) => {
    const words = splitWords(before.slice(from, to));
    return locate(words, listEdits(words, splitWords(insert)), from);
  });
}

/** Turns edits of a list into changes of the text that the list is made of. */
function locate(items: string[], edits: Edit[], offset = 0): TextChange[] {
  let index = 0;
  let position = offset;
  const positionOf = (target: number) => {
    while (index < target) position += items[index++]?.length ?? 0;
    return position;
  };
  return edits.map(({ from, to, items: newItems }) => ({
    from: positionOf(from),
    to: positionOf(to),
    insert: newItems.join(""),
  }));
}
