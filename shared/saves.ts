import { joinTexts, keepCommon } from "./join-texts";
import { withLineEndsOf, withPlainLineEnds } from "./line-ends";

/** What a save was made from: it replaces nothing else. */
export interface SaveOrigin {
  /**
   * What the file may say: first the text last read or written, then an own one whose writing nobody
   * has heard of yet. `null` stands for no file: only with it is one made.
   */
  texts: (string | null)[];
  /** Nobody will hear a refusal, so a text that the file has from elsewhere is joined with this one. */
  isLast?: boolean;
}

/** Answers a save that was not made, with what the file says instead; `null` when there is none. */
export interface SaveRefusal {
  found: string | null;
}

/** What a file gets to say that says `found` when a text is saved to it; `null` refuses the save. */
export function settleSave(
  found: string | null,
  text: string,
  { texts, isLast = false }: SaveOrigin,
): string | null {
  if (texts.includes(found) || found === text) return text;
  if (found === null || !isLast) return null;
  const known = texts.map((text) => withPlainLineEnds(text ?? ""));
  const [mine, theirs] = [withPlainLineEnds(text), withPlainLineEnds(found)];
  return withLineEndsOf(found, joinTexts(known.reduce(keepCommon), mine, theirs).text);
}
