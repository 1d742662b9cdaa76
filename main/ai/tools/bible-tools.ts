/*
 * Defines the tools with which a model looks up, searches and opens passages of the Bible. `parse`
 * turns arguments of unknown type into a typed call or throws a `ToolError`; `execute` then
 * settles the translation, reads the verses and returns a text for the model with a short summary.
 * The opening tools first look the passage up and then send the reader there. Nothing is kept
 * between calls: what depends on the person's setup comes in with the context.
 */
import { setImmediate } from "node:timers/promises";
import { BOOKS } from "../../../shared/bible/books";
import { translationDisplayId } from "../../bible/translations";
import { canonicalize, getChapter, getVerse, listAllVerses } from "../../bible/verses";
import { broadcastNavigate } from "../../frame/window-requests";
import { getArray, getInt, getString } from "./arguments";
import {
  type AiTool,
  defineTools,
  succeeded,
  type ToolArguments,
  type ToolContext,
  ToolError,
  type ToolExecution,
} from "./registry";

/**
 * A reference as `parse` leaves it: the book is known and the number whole. Whether the chapter
 * exists, and the translation is installed, shows in `execute`.
 */
interface ChapterCall {
  /** Canonical name. */
  book: string;
  /**
   * Whole, but not checked for its range: 0 gets this far and then finds no chapter.
   */
  chapter: number;
  /** As the model sent it, whatever its type. */
  translation: unknown;
}

interface VerseCall extends ChapterCall {
  verse: number;
}

interface SearchCall {
  query: string;
  /** Canonical names; `null` for the whole Bible. */
  books: string[] | null;
  /**
   * A whole number from 1 to `MAX_LIMIT`.
   */
  limit: number;
  translation: unknown;
}

const DEFAULT_LIMIT = 50;
const MAX_LIMIT = 200;
/** What a verse gains that has the words of a search one behind the other. */
const PHRASE_BONUS = 5;
/** A search lets others go first when it has worked for so long. */
const SLICE_MS = 10;

const openChapter: AiTool<ChapterCall> = {
  name: "open_chapter",
  parse: (args) => requireChapterRef(args, "Open"),
  async execute({ book, chapter, translation }, context) {
    const place = `${book} ${chapter}`;
    // Looked up before anything is sent, so that the reader isn't led to a passage its translation
    // lacks. A chapter without verses counts as missing.
    if (!getChapter(book, chapter, resolveTranslation(translation, context))?.length) {
      throw new ToolError(`No such chapter: ${place}.`, "Open failed: chapter not found");
    }
    // The check above may have used the active translation; the message carries one only if the
    // model named it.
    const named = namedTranslation(translation, context);
    broadcastNavigate({ kind: "chapter", book, chapter, ...named });
    return opened(place, "chapter");
  },
};

const openVerse: AiTool<VerseCall> = {
  name: "open_verse",
  parse: (args) => requireVerseRef(args, "Open"),
  async execute({ book, chapter, verse, translation }, context) {
    const place = `${book} ${chapter}:${verse}`;
    if (!getVerse(book, chapter, verse, resolveTranslation(translation, context))) {
      throw new ToolError(`No such verse: ${place}.`, "Open failed: verse not found");
    }
    const named = namedTranslation(translation, context);
    broadcastNavigate({ kind: "verse", book, chapter, verse, ...named });
    return opened(place, "verse");
  },
};

const getVerseTool: AiTool<VerseCall> = {
  name: "get_verse",
  parse: (args) => requireVerseRef(args, "Lookup"),
  async execute({ book, chapter, verse, translation }, context) {
    const place = `${book} ${chapter}:${verse}`;
    const found = getVerse(book, chapter, verse, resolveTranslation(translation, context));
    if (!found) throw new ToolError(`No such verse: ${place}.`, `Verse not found: ${place}`);
    return succeeded(`${place} — ${found.text}`, `Looked up ${place}`);
  },
};

const getChapterTool: AiTool<ChapterCall> = {
  name: "get_chapter",
  parse: (args) => requireChapterRef(args, "Lookup"),
  async execute({ book, chapter, translation }, context) {
    const place = `${book} ${chapter}`;
    const verses = getChapter(book, chapter, resolveTranslation(translation, context));
    if (!verses?.length) {
      throw new ToolError(`No such chapter: ${place}.`, `Chapter not found: ${place}`);
    }
    // The number comes from the place in the list, so verses with an empty text have to stay in
    // it. Otherwise all later ones would move up.
    const lines = verses.map(({ text }, i) => `${i + 1}. ${text}`);
    const summary = `Looked up ${place} (${verses.length} verses)`;
    return succeeded([place, "", ...lines].join("\n"), summary);
  },
};

const searchBible: AiTool<SearchCall> = {
  name: "search_bible",
  parse(args) {
    const query = getString(args, "query").trim();
    if (query === "")
      throw new ToolError("Error: empty query.", "Bible search failed: empty query");
    // NaN for anything but a number, which leads to the default below, as does a limit under 1.
    // 2.9 becomes 2, and 500 becomes 200.
    const limit = getInt(args, "limit");
    return {
      query,
      books: readBooks(args),
      limit:
        Number.isFinite(limit) && limit >= 1
          ? Math.min(Math.floor(limit), MAX_LIMIT)
          : DEFAULT_LIMIT,
      translation: args.translation,
    };
  },
  async execute({ query, books, limit, translation }, context) {
    const id = resolveTranslation(translation, context);
    const hits = await findVerses(query, books, id);
    const label = translationDisplayId(id);
    const summary = `Bible search "${query}" — ${hits.length} hit${hits.length === 1 ? "" : "s"} in ${label}`;
    if (hits.length === 0) {
      // A model may name a book twice, as "Mt" and "Matthew". Both have become the same canonical
      // name, which the set lists once.
      const scope = books ? ` in ${Array.from(new Set(books)).join(", ")}` : "";
      return succeeded(`No verses contain "${query}"${scope} (searched ${label}).`, summary);
    }
    const lines = hits.slice(0, limit).map(({ place, text }) => `${place} — ${text}`);
    const result = [`Searched ${label}.`, "", ...lines].join("\n");
    if (hits.length <= limit) return succeeded(result, summary);
    // The limit to ask for next: 200 for 300 hits, but 120 for 120, as no more are to be had.
    const more = Math.min(MAX_LIMIT, hits.length);
    const note = `[…showing top ${limit} of ${hits.length} hits, ranked by relevance. Pass \`limit: ${more}\` to retrieve more, or filter by \`books\` to scope down.]`;
    return succeeded(`${result}\n\n${note}`, `${summary} (showing ${limit})`);
  },
};

/** What reads the Bible, or shows it to the person. */
export const BIBLE_TOOLS = defineTools("bible", "read", [
  openChapter,
  openVerse,
  getVerseTool,
  getChapterTool,
  searchBible,
]);

function opened(place: string, what: "chapter" | "verse"): ToolExecution {
  // `what` also completes the name of the reading tool, so it has to be the ending of
  // `get_chapter` or `get_verse`.
  return succeeded(
    `Opened ${place} in the reader. The user can now see the ${what}. Do not also call get_${what} unless they asked you to quote from it.`,
    `Opened ${place}`,
  );
}

function requireChapterRef(args: ToolArguments, prefix: string): ChapterCall {
  const chapter = getInt(args, "chapter");
  return { book: requireBook(args, { chapter }, prefix), chapter, translation: args.translation };
}

function requireVerseRef(args: ToolArguments, prefix: string): VerseCall {
  // Both numbers are read before the book is checked, so that the error can repeat the whole
  // reference as it was understood.
  const [chapter, verse] = [getInt(args, "chapter"), getInt(args, "verse")];
  const book = requireBook(args, { chapter, verse }, prefix);
  return { book, chapter, verse, translation: args.translation };
}

/** The canonical name of a reference's book. Fails also when one of the numbers is not whole. */
function requireBook(args: ToolArguments, numbers: Record<string, number>, prefix: string): string {
  const book = getString(args, "book");
  const name = canonicalize(book)?.name;
  // `Number.isInteger` turns away NaN, which stands for a missing number or one sent as text, and
  // fractions such as 2.5.
  if (name !== undefined && Object.values(numbers).every(Number.isInteger)) return name;
  // Repeats what was read, not what was sent: the verse "1", sent as a text, shows as `verse=NaN`.
  const got = Object.entries(numbers).map(([part, number]) => `, ${part}=${number}`);
  throw new ToolError(
    `Error: invalid reference. Got book="${book}"${got.join("")}.`,
    `${prefix} failed: invalid reference`,
  );
}

/** `null` when nothing narrows the search. */
function readBooks(args: ToolArguments): string[] | null {
  // Entries that are no text are passed over, and a `books` that is no list counts as not given.
  // If nothing remains, the whole Bible is searched.
  const names = getArray(args, "books")?.filter((name) => typeof name === "string") ?? [];
  const books = names.map((name) => {
    const book = canonicalize(name);
    if (book) return book.name;
    throw new ToolError(
      `Error: unknown book "${name}" in books filter.`,
      "Bible search failed: unknown book",
    );
  });
  return books.length > 0 ? books : null;
}

/** The id of the translation to read: the one that the model names by id, abbreviation or name. */
function resolveTranslation(named: unknown, context: ToolContext): string {
  const { activeTranslation, availableTranslations: available } = context;
  // Blank, missing or of another type, the argument means the translation that is active now.
  const wanted = typeof named === "string" ? named.toLowerCase().trim() : "";
  if (wanted === "") return activeTranslation;
  // Each step goes through the whole list before the next begins, so an exact id wins over an
  // abbreviation, and both over a part of a name. " elb05 " is found by its abbreviation, "king"
  // by its name.
  const found =
    available.find(({ id }) => id.toLowerCase() === wanted) ??
    available.find(({ abbrev }) => abbrev.toLowerCase() === wanted) ??
    available.find(({ name }) => name.toLowerCase().includes(wanted));
  if (found) return found.id;
  const list = available.map(({ id, abbrev }) => `${id} (${abbrev})`).join(", ") || "kjv (KJV)";
  throw new ToolError(
    `Translation "${named}" isn't installed. Available: ${list}. Tell the user to install it from Library, or call this tool again with one of the installed ids.`,
    `Translation not installed: ${named}`,
  );
}

/** For the reader, which takes a translation over as the person's own: only if the model named one. */
function namedTranslation(named: unknown, context: ToolContext): { translation?: string } {
  if (typeof named !== "string" || named.trim() === "") return {};
  return { translation: resolveTranslation(named, context) };
}

/** The verses that hold all words of a query, the best first. Words count inside longer ones, too. */
async function findVerses(query: string, books: string[] | null, translation: string) {
  // A query of nothing but quotes would be left empty, so it is then taken as it stands.
  const phrase = readWords(query) || query.toLowerCase();
  // Hyphens part words as well: "beth-el" is searched as "beth" and "el", while "father's" stays
  // whole.
  const words = phrase.split(/[^a-z0-9']+/).filter((word) => word !== "");
  // A query without a Latin letter or digit, such as one in Greek, leaves no words and is searched
  // as one piece.
  const terms = words.length > 0 ? words : [phrase];

  const hits: { place: string; text: string; score: number }[] = [];
  let pauseAt = performance.now() + SLICE_MS;
  for (const { name } of BOOKS) {
    // The walk follows `BOOKS` and not the filter, so hits come in the same order however the
    // model has listed the books.
    if (books && !books.includes(name)) continue;
    for (const { chapter, verse, text } of listAllVerses(translation, name)) {
      // A search through a whole Bible would otherwise hold up all else on this thread. The time
      // is looked at for each verse, and a new slice begins once the others have had their turn.
      if (performance.now() > pauseAt) {
        await setImmediate();
        pauseAt = performance.now() + SLICE_MS;
      }
      if (text === "") continue;
      // Here `words` is the text of the verse, not the list of the query's words outside the loop.
      const words = readWords(text);
      const joined = words.replaceAll("-", ""); // "Bathsheba" stands there as "Bath-sheba"
      // A text splits into one piece more than it has hits: "beloved enemies, love enemies" falls
      // into three at "love", which counts 2. The higher of the two counts is taken, not their
      // sum, since most hits show up with and without hyphens.
      const counts = terms.map(
        (term) => Math.max(words.split(term).length, joined.split(term).length) - 1,
      );
      // One missing word rules the verse out, however often the others occur.
      if (counts.includes(0)) continue;
      // For a single word the phrase would be the word itself and the bonus would say nothing, so
      // it needs at least two.
      const bonus = terms.length > 1 && words.includes(phrase) ? PHRASE_BONUS : 0;
      // The bonus is the starting value of the sum: 2 + 2 + 5 = 9 for a verse with two words twice
      // each and the phrase.
      const score = counts.reduce((sum, count) => sum + count, bonus);
      hits.push({ place: `${name} ${chapter}:${verse}`, text, score });
    }
  }
  return hits.sort((a, b) => b.score - a.score); // of equal ones the first in the Bible stays first
}

/** A text in lower case without its quotes, which models put around phrases. "don't" stays one word. */
function readWords(text: string): string {
  // Query and verse both go through here, so they must be changed alike to meet. Curly single
  // quotes become straight first; an apostrophe then stays only between two letters or digits:
  // "‘Don’t’" becomes "don't", and "enemies'" loses its last sign.
  return text
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/["“”„]|(?<![\p{L}\p{N}])'|'(?![\p{L}\p{N}])/gu, "")
    .trim();
}
