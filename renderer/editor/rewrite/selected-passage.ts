import type { EditorState } from "@codemirror/state";
import { findSelectedLines } from "../hidden-text";
import { listMarkedWords } from "../unbroken-words";

/**
 * What selected words mean as a passage to write anew: of a link or bold words that they are a part of, all. The
 * reply brings marks of its own, and those left beside it would show.
 */
export function findSelectedPassage(state: EditorState): { from: number; to: number } {
  const selected = findSelectedLines(state);
  const [first, last] = [state.doc.lineAt(selected.from), state.doc.lineAt(selected.to)];
  return listMarkedWords(state, first.from, last.to).reduce(({ from, to }, words) => {
    if (to <= words.textFrom) return { from, to: Math.min(to, words.from) };
    if (from >= words.textTo) return { from: Math.max(from, words.to), to };
    return { from: Math.min(from, words.from), to: Math.max(to, words.to) };
  }, selected);
}
