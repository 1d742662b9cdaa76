import type { Text } from "@codemirror/state";

/** What a line may hold without any words: the number of a list item, and embeds. */
const NO_WORDS_RE = /^[\s>]*\d+[.)](?=\s)|!\[\[[^[\]]*\]\]/g;
const HEADING_RE = /^\s*#{1,6}\s/;
const REST_OF_PARAGRAPH_RE = /^(?:\n(?!\s*#{1,6}\s)(?=.*\S).*)*/;
/** With their transcripts: a later recording comes behind the earlier ones. */
const EMBEDS_BELOW_RE = /^(?:\n+!\[\[[^[\]\n]*\]\].*(?:\n(?=.*\S).*)*)*/;

/**
 * The end of the paragraph or table around a place, and of the embeds right below it. `null` on a line
 * without any words.
 */
export function findPlaceBelowWords(doc: Text, at: number): number | null {
  const { text, to } = doc.lineAt(at);
  if (!/[\p{L}\p{N}|]/u.test(text.replace(NO_WORDS_RE, ""))) return null;
  const below = doc.sliceString(to);
  const [paragraph = ""] = (!HEADING_RE.test(text) && REST_OF_PARAGRAPH_RE.exec(below)) || [];
  const [embeds = ""] = EMBEDS_BELOW_RE.exec(below.slice(paragraph.length)) ?? [];
  return to + paragraph.length + embeds.length;
}
