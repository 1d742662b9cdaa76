import { findOrigin, joinTexts } from "./join-texts";
import { withLineEndsOf, withPlainLineEnds } from "./line-ends";

/** Many programs save a file by deleting it and making it anew, or empty it before they write. */
const RETURN_MS = 1000;
/** Others write it in pieces, and a network drive takes its time between them. */
const REST_MS = 500;
/** Two looks so far apart may have met two writes that begin with the same words. */
const FAR_APART_MS = 1500;
/** A file that never rests would hold up every save. */
const PATIENCE_MS = 5000;

/** What a save was made from: it replaces nothing else. */
export interface SaveOrigin {
  /**
   * What the file may say, or its name by `nameText`: first the text last read or written, then an own
   * one whose writing nobody has heard of yet. `null` stands for no file: only with it is one made.
   */
  texts: (string | null)[];
}

/** What a note's file says. Answers a look at it, and a save that was not made. */
export interface FoundText {
  /** `null` when there is no file. */
  found: string | null;
  /** Whether this program wrote it: then it is whole. */
  isOwn: boolean;
  /** Whether the text to save was there, until another program put this in its place. It may know that text. */
  wasReplaced?: boolean;
}

/** Whether a file that says `found` may be written over with a text. */
export function maySave(found: string | null, text: string, { texts }: SaveOrigin): boolean {
  if (texts.includes(found) || found === text) return true;
  return found !== null && texts.includes(nameText(found));
}

/** Stands for a text in a comparison: no two that anybody meets have the same name. */
export function nameText(text: string): string {
  let [a, b] = [0, 0];
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    a = Math.imul(a ^ code, 0x85ebca6b);
    b = Math.imul(b ^ code, 0xc2b2ae35);
    a ^= a >>> 15;
    b ^= b >>> 13;
  }
  return `${text.length} ${a} ${b}`;
}

/** Joins last words with what their file says by now. */
export function joinLastWords(found: string, text: string, texts: SaveOrigin["texts"]): string {
  const [known = "", sent = known] = texts.map((text) => withPlainLineEnds(text ?? ""));
  const [mine, theirs] = [withPlainLineEnds(text), withPlainLineEnds(found)];
  return withLineEndsOf(found, joinTexts(findOrigin(known, sent, theirs), mine, theirs).text);
}

/**
 * Tells what another program has written to a file from what it is still writing. Only looks at the
 * file count, not its time, as a network drive has a clock of its own.
 */
export class ForeignWrite {
  /** What the file said last; `undefined` when that is known and whole. */
  #found: string | null | undefined;
  #lookedAt = 0;
  // A longer time without a look counts as half a second: nobody knows what went on meanwhile.
  #restedMs = 0;
  #watchedMs = 0;

  /** Whether the file was still changing when last looked at, or may come back. */
  isGoingOn = false;
  /** Whether it has lasted too long to wait for its end. */
  hasNoEnd = false;

  /**
   * Takes what the file said some time between `askedAt` and `now`, in ms. Returns how long it takes
   * until the next look; 0 when the write is over.
   */
  look(found: string | null, askedAt: number, now: number): number {
    const passedMs = Math.max(0, Math.min(askedAt - this.#lookedAt, REST_MS));
    const isFarApart = this.isGoingOn && now - this.#lookedAt >= FAR_APART_MS;
    const isSame = found === this.#found && !isFarApart;
    this.#restedMs = isSame ? this.#restedMs + passedMs : 0;
    this.#watchedMs = this.isGoingOn ? this.#watchedMs + passedMs : 0;
    this.#found = found;
    this.#lookedAt = now;
    const restMs = (found ? REST_MS : RETURN_MS) - this.#restedMs;
    const patienceMs = PATIENCE_MS - this.#watchedMs;
    this.isGoingOn = restMs > 0 && patienceMs > 0;
    this.hasNoEnd = restMs > 0 && patienceMs <= 0;
    return this.isGoingOn ? Math.ceil(Math.min(restMs, patienceMs, REST_MS)) : 0;
  }

  /** What the file says is known, and whole. */
  forget(): void {
    this.#found = undefined;
    this.isGoingOn = false;
    this.hasNoEnd = false;
  }
}
