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

/** Folds a text whose letters and marks are in one piece where they can be (NFC). */
export function foldText(written: string): FoldedText {
  if (!FOLDABLE_RE.test(written)) return { text: written.toLowerCase(), placeOf: (index) => index };
  const places: number[] = [];
  let text = "";
  for (const { index, 0: piece } of written.matchAll(PIECE_RE)) {
    const folded = foldLetters(piece);
    const isAligned = folded.length === piece.length;
    for (let i = 0; i < folded.length; i++) places.push(isAligned ? index + i : index);
    text += folded;
  }
  return { text, placeOf: (index) => places[index] ?? written.length };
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
const PIECE_RE = /[^\p{M}\u0640ßẞæÆœŒİ]+(?!\p{M}|\u0640)|.[\p{M}\u0640]*/gsu;
