export type Direction = "ltr" | "rtl";

/** The first letter tells, so no more is looked at. */
const BEGINNING = 500;

/** The mark of a callout, or a ticked box: it has letters, but no words. */
const MARK_RE = /^[^\p{L}[]*\[(?:x|![a-z]+)\]/iu;

/** Tags, and where a link leads that has words of its own. */
const UNSEEN_RE = /\[\[[^[\]|]*\||<[^<>]*>/g;

/** Hebrew, Arabic and the scripts that are written like them. */
const RIGHT_TO_LEFT_RE = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;

/** Which way a text runs, as Markdown or as it is drawn; `null` without words. */
export function findDirection(text: string): Direction | null {
  const words = text.slice(0, BEGINNING).replace(MARK_RE, "");
  if (!RIGHT_TO_LEFT_RE.test(words)) return /\p{L}/u.test(words) ? "ltr" : null;
  const [letter] = /\p{L}/u.exec(words.replace(UNSEEN_RE, "")) ?? [];
  if (letter === undefined) return null;
  return RIGHT_TO_LEFT_RE.test(letter) ? "rtl" : "ltr";
}
