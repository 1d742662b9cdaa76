/**
 * Letters as searches compare them: in lower case and without marks, as nobody types the points of
 * "שָׁלוֹם" or the accents of "ἀγάπη" into a field.
 */
export function foldLetters(text: string): string {
  if (!FOLDABLE_RE.test(text)) return text.toLowerCase(); // most English texts, and much faster
  return text
    .toLowerCase()
    .normalize("NFD")
    .replace(MARKS_RE, "")
    .replace(LETTERS_RE, (letter) => LETTERS[letter] ?? letter)
    .normalize("NFC");
}

/** A text with folded letters that knows where each of them is written. */
export interface FoldedText {
  text: string;
  /** Where in the written text something begins that begins here in the folded one. */
  placeOf(index: number): number;
}

/**
 * Folds a text whose letters and marks are in one piece where they can be (NFC). Only lines that are asked
 * for are gone through letter by letter, as pointed Hebrew takes ten times as long that way.
 */
export function foldText(written: string): FoldedText {
  const text = foldLetters(written);
  if (!FOLDABLE_RE.test(written)) return { text, placeOf: (index) => index };
  const lines = new Map<number, { start: number; places: number[] }>();
  return {
    text,
    placeOf(index) {
      const foldedStart = text.slice(0, index).lastIndexOf("\n") + 1;
      let line = lines.get(foldedStart);
      if (!line) {
        const start = findSameLine(text.slice(0, foldedStart), written);
        const [words = ""] = written.slice(start).split("\n", 1);
        line = { start, places: listPlaces(words) };
        lines.set(foldedStart, line);
      }
      return line.start + (line.places[index - foldedStart] ?? 0);
    },
  };
}

/** Where as many lines have passed as in the folded text before. */
function findSameLine(before: string, written: string): number {
  let start = 0;
  for (let at = before.indexOf("\n"); at >= 0; at = before.indexOf("\n", at + 1)) {
    start = written.indexOf("\n", start) + 1;
  }
  return start;
}

/** For each place in a folded line, its end included, where that is written. */
function listPlaces(line: string): number[] {
  const places: number[] = [];
  for (const { index, 0: piece } of line.matchAll(PIECE_RE)) {
    const { length } = foldLetters(piece);
    const isAligned = length === piece.length;
    for (let i = 0; i < length; i++) places.push(isAligned ? index + i : index);
  }
  return [...places, line.length];
}

/** Anything but punctuation beyond the first 128 characters. */
const FOLDABLE_RE = /[\u00aa-\u1fff\u2070-\uffff]/;

/** What stands above, below and in the letters of Latin, Greek, Cyrillic, Hebrew and Arabic. */
const MARKS_RE =
  /[\u0300-\u036f\u0483-\u0487\u0591-\u05bd\u05bf\u05c1\u05c2\u05c4\u05c5\u05c7\u0610-\u061a\u0640\u064b-\u065f\u0670\u06d6-\u06dc\u06df-\u06e4\u06e7\u06e8\u06ea-\u06ed]/g;

/** Letters that have another form, and those that a keyboard may lack. */
const LETTERS: Record<string, string> = {
  ς: "σ",
  ß: "ss",
  æ: "ae",
  œ: "oe",
  ø: "o",
  ł: "l",
  đ: "d",
  ı: "i",
};
const LETTERS_RE = new RegExp(`[${Object.keys(LETTERS).join("")}]`, "g");

// Letters that stay one each, or one that gets longer or shorter, with its marks.
const PIECE_RE = /[^\p{M}\u0640ßẞæÆǽǼǣǢœŒİ]+(?!\p{M}|\u0640)|.[\p{M}\u0640]*/gsu;
