import type { EditorState } from "@codemirror/state";
import { readLineStart } from "../../markdown/line-start";
import { findSide } from "../hidden-text";
import { findCodeEnd } from "../quotes";

/** What a line may hold without any words: the number of a list item, and embeds. */
const NO_WORDS_RE = /^[\s>]*\d+[.)](?=\s)|!\[\[[^[\]]*\]\]/g;
/** With their transcripts: a later recording comes behind the earlier ones. */
const EMBEDS_BELOW_RE = /^(?:\n+!\[\[[^[\]\n]*\]\].*(?:\n(?=.*\S).*)*)*/;

/**
 * The end of the paragraph, table or code around a place, and of the embeds right below it. `null` on a line
 * without any words, and for a caret that doesn't stand among them.
 */
export function findPlaceBelowWords(state: EditorState, at: number): number | null {
  const { text, to } = state.doc.lineAt(at);
  const isInCode = findCodeEnd(state, at) !== null;
  const hasWords = /[\p{L}\p{N}|]/u.test(text.replace(NO_WORDS_RE, ""));
  const isBeside = state.selection.main.empty && findSide(state, at) !== "among";
  if (!isInCode && (!hasWords || isBeside)) return null;
  const end = !isInCode && readLineStart(text).heading ? to : findParagraphEnd(state, to);
  const [embeds = ""] = EMBEDS_BELOW_RE.exec(state.sliceDoc(end)) ?? [];
  return end + embeds.length;
}

/** From the end of one of its lines. The empty lines of code don't end it. */
function findParagraphEnd(state: EditorState, from: number): number {
  const { doc } = state;
  let end = from;
  while (end < doc.length) {
    const { text, to } = doc.lineAt(end + 1);
    if (text.trim() === "" || readLineStart(text).heading) break;
    end = to;
  }
  const codeEnd = findCodeEnd(state, end) ?? end;
  return codeEnd > end ? findParagraphEnd(state, codeEnd) : end;
}
