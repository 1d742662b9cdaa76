/** One part of a query: "grace, faith hope" has two. A hit of any of them is a hit of the query. */
export interface QueryGroup {
  /** The part as typed, without blanks around it. */
  raw: string;
  /** Its words in lower case, those inside quotes too; repeated ones stay. */
  terms: string[];
  /** What stands in quotes, in lower case. */
  phrases: string[];
}

// Hebrew's points and Hindi's vowels are marks (\p{M}): a word may hold them, but none begins so.
const TERM_RE = /(?!\p{M})[\p{L}\p{M}\p{N}]+(?:['’][\p{L}\p{M}\p{N}]+)?/gu;

export function extractQueryGroups(query: string): QueryGroup[] {
  return splitOnCommasOutsideQuotes(query)
    .map((chunk) => ({
      raw: chunk.trim(),
      terms: extractTerms(chunk),
      phrases: extractPhrases(chunk),
    }))
    .filter(({ terms }) => terms.length > 0);
}

/** The distinct words of all groups, as they first appear. */
export function flattenQueryGroupTerms(groups: readonly QueryGroup[]): string[] {
  return Array.from(new Set(groups.flatMap(({ terms }) => terms)));
}

/** The words in lower case; "don't" is one. */
export function extractTerms(query: string): string[] {
  return lowerCaseInPlace(query).match(TERM_RE) ?? [];
}

/** Chinese, Japanese, Thai, Lao, Khmer and Burmese, which have no blanks between their words. */
export const UNSPACED_RE =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]+/gu;

/** Puts blanks around each of their letters, as nothing else tells where a word begins. */
export function spaceLetters(text: string): string {
  return text.replace(UNSPACED_RE, (run) => ` ${Array.from(run).join(" ")} `);
}

/** A word as it may stand in a text: books and our editor write another apostrophe than keyboards. */
export function listSpellings(term: string): string[] {
  const plain = term.replaceAll("’", "'");
  return plain.includes("'") ? [plain, plain.replaceAll("'", "’")] : [term];
}

/**
 * In lower case with every character at its place. "İ" alone would become two characters, and all
 * that stands behind it would shift.
 */
function lowerCaseInPlace(text: string): string {
  return text.replaceAll("İ", "i").toLowerCase();
}

// Phones and books write “…” or „…“. Within a word and behind it, as in "father's", ' is an apostrophe.
const PHRASE_RE = /"(.*?)"|(?<![\p{L}\p{M}\p{N}])'(.*?)'(?![\p{L}\p{N}])|[“„](.*?)[”“]/gu;

function extractPhrases(query: string): string[] {
  return Array.from(query.matchAll(PHRASE_RE), ([, ...phrases]) =>
    lowerCaseInPlace(phrases.join("").trim()),
  ).filter((phrase) => phrase !== "");
}

// A quote that is never closed keeps all commas after it.
const CHUNK_RE =
  /(?:"[^"]*"?|[“„][^”“]*[”“]?|(?<=[\p{L}\p{M}\p{N}])'|'(?:[^']|'(?=[\p{L}\p{N}]))*'?|[^,"'“„])+/gu;

function splitOnCommasOutsideQuotes(query: string): string[] {
  return query.match(CHUNK_RE) ?? [];
}
