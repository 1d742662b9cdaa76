import { syntaxTree } from "@codemirror/language";
import type { EditorState, TransactionSpec } from "@codemirror/state";
import { WIKILINK_RE } from "../../../shared/links/note-text";
import { insertQuote } from "../quotes";

/** What a quote in its middle would break. */
const INDIVISIBLE: ReadonlySet<string> = new Set(["Link", "Image", "Table"]);

interface Range {
  from: number;
  to: number;
}

/**
 * Puts a quote where a reference stands, with the brackets and the emphasis that hold nothing else.
 * What a quote would break, a longer link or a table, stays and has it below. The caret goes behind it.
 */
export function putQuoteInPlace(
  state: EditorState,
  reference: Range,
  quote: string,
): TransactionSpec {
  const link = findWikilink(state, reference);
  const isPartOfLink = link && link.text !== state.sliceDoc(reference.from, reference.to);
  if (isPartOfLink || isInIndivisible(state, reference.from)) {
    return insertQuote(state, quote, reference.to);
  }
  const { from, to } = withEmphasis(state, link ?? reference);
  const insert = state.toText(quote);
  return {
    changes: { from, to, insert },
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
}

/** The wiki link or embed around a reference, and what it says between its brackets. */
function findWikilink({ doc }: EditorState, { from, to }: Range) {
  const line = doc.lineAt(from);
  for (const { index, 0: written } of line.text.matchAll(WIKILINK_RE)) {
    const start = line.from + index;
    const end = start + written.length;
    if (start > from || to > end) continue;
    const isEmbed = line.text[index - 1] === "!";
    return { from: isEmbed ? start - 1 : start, to: end, text: written.slice(2, -2).trim() };
  }
  return null;
}

function isInIndivisible(state: EditorState, position: number): boolean {
  const innermost = syntaxTree(state).resolveInner(position, 1);
  for (let node: typeof innermost | null = innermost; node; node = node.parent) {
    if (INDIVISIBLE.has(node.name)) return true;
  }
  return false;
}

/** "**John 3:16**" whole, but only the reference of "**John 3:16 says**". */
function withEmphasis({ doc }: EditorState, { from, to }: Range): Range {
  const [before = ""] = /[*_=~]*$/.exec(doc.sliceString(doc.lineAt(from).from, from)) ?? [];
  const [after = ""] = /^[*_=~]*/.exec(doc.sliceString(to, doc.lineAt(to).to)) ?? [];
  const isAround = before === Array.from(after).reverse().join("");
  return isAround ? { from: from - before.length, to: to + after.length } : { from, to };
}
