import MiniSearch from "minisearch";
import { noteName } from "../../shared/paths";
import type { FileReadResult } from "../../shared/study";
import { extractTerms, listSpellings, lowerCaseInPlace } from "./search-query";
import { forEachInSlices } from "./slices";
import { buildSnippet, countMatches, type SnippetSegment } from "./snippets";

export interface SearchHit {
  path: string;
  /** The file name without its extension. */
  name: string;
  /** The higher, the better the note fits. */
  score: number;
  snippet: SnippetSegment[];
  /** How often the words stand in the text; 0 where only its name fits, or a similar word. */
  matchCount: number;
}

/** A note as the index holds it, or a part of a long one. */
interface SearchDoc {
  /** The path; behind it the number of the part, from the second on. */
  id: string;
  path: string;
  name: string;
  content: string;
}

/** The words of a study's notes. */
export interface NoteSearchIndex {
  docs: MiniSearch<SearchDoc>;
  /** The texts that the next search takes in first: many saves come between two searches. */
  saved: Map<string, string>;
}

// The window waits while one of them is added: 10 ms for this length.
const LONGEST_DOC = 50_000;

// Markdown's marks that Unicode doesn't count as punctuation part words as well, or "==grace=="
// could not be found.
const WORD_RE = /[^\s\p{Z}\p{P}=`~|^<>$+]+/gu;

// What "God's" and "l'amour" have beside their word.
const ELIDED_LETTER_RE = /(?<=\p{L})['’]\p{L}(?!\p{L})|(?<!\p{L})\p{L}['’](?=\p{L})/gu;

/**
 * An index of all notes that have a text. It fills in slices, some seconds for thousands of notes;
 * for what is saved meanwhile, refresh it with the texts as they are then.
 */
export async function buildSearchIndex(
  notes: readonly FileReadResult[],
  signal?: AbortSignal,
): Promise<NoteSearchIndex> {
  const docs = new MiniSearch<SearchDoc>({
    fields: ["name", "path", "content"],
    storeFields: ["id", "path", "name", "content"],
    // macOS and some keyboards store "é" as two characters.
    tokenize: (text) => lowerCaseInPlace(text.normalize("NFC")).match(WORD_RE) ?? [],
    processTerm: (term) => term,
    searchOptions: { boost: { name: 3, path: 1.5 }, prefix: true, fuzzy: 0.2 },
  });
  const index = { docs, saved: new Map() };
  await refreshSearchIndex(index, notes, signal);
  return index;
}

/**
 * Adds, replaces and removes what differs between the index and the notes of the study, in slices.
 * A note that is saved meanwhile keeps its newer text.
 */
export async function refreshSearchIndex(
  index: NoteSearchIndex,
  notes: readonly FileReadResult[],
  signal?: AbortSignal,
): Promise<void> {
  takeInSaved(index);
  const { docs } = index;
  const before = new Map<string, string>(
    docs.search(MiniSearch.wildcard).map(({ id, content }) => [id, content]),
  );
  const now = new Map<string, SearchDoc>();
  for (const { path, content } of notes) {
    if (content === null) continue;
    for (const doc of makeDocs(path, content)) now.set(doc.id, doc);
  }
  await forEachInSlices(
    new Set([...before.keys(), ...now.keys()]),
    (id) => {
      const current = getDoc(index, id);
      const isSavedMeanwhile = current?.content !== before.get(id);
      const doc = now.get(id);
      if (isSavedMeanwhile || current?.content === doc?.content) return;
      if (current) docs.remove(current);
      if (doc) docs.add(doc);
    },
    signal,
  );
}

export function updateSearchDoc({ saved }: NoteSearchIndex, path: string, text: string): void {
  saved.set(path, text);
}

/** The notes with any of the query's words, or one like it, the best first. */
export function search(index: NoteSearchIndex, query: string): SearchHit[] {
  if (query.trim() === "") return [];
  takeInSaved(index);
  const terms = Array.from(new Set(extractTerms(query.normalize("NFC")).flatMap(listSpellings)));
  const hits = new Map<string, SearchHit>();
  // An "s" by itself would be found in every note, as the beginning of some word.
  const words = query.replace(ELIDED_LETTER_RE, " ");
  for (const { path, name, score } of index.docs.search(words)) {
    if (hits.has(path)) continue; // a long note counts by its best part
    // A common word is in every note, and a list shows a few: each is looked at when it is shown.
    let snippet: SnippetSegment[] | undefined;
    let matchCount: number | undefined;
    hits.set(path, {
      path,
      name,
      score,
      get snippet() {
        snippet ??= buildSnippet(readText(index, path), terms);
        return snippet;
      },
      get matchCount() {
        matchCount ??= countMatches(lowerCaseInPlace(readText(index, path)), terms);
        return matchCount;
      },
    });
  }
  return Array.from(hits.values());
}

function takeInSaved(index: NoteSearchIndex): void {
  for (const [path, text] of index.saved) {
    // Not `discard` or `replace`: what these leave behind is cleaned up later, a piece at a time,
    // which fails for good when the index changes between two pieces.
    index.docs.removeAll(findDocs(index, path));
    index.docs.addAll(makeDocs(path, text));
  }
  index.saved.clear();
}

function makeDocs(path: string, text: string): SearchDoc[] {
  const parts: string[] = [];
  let rest = text;
  while (rest.length > LONGEST_DOC) {
    const space = rest.lastIndexOf(" ", LONGEST_DOC);
    const end = space > 0 ? space : LONGEST_DOC;
    parts.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  const name = noteName(path);
  return [...parts, rest].map((content, i) => ({ id: docId(path, i), path, name, content }));
}

/** What the index holds of a note: nothing, or all of its parts. */
function findDocs(index: NoteSearchIndex, path: string): SearchDoc[] {
  const found: SearchDoc[] = [];
  let doc = getDoc(index, docId(path, 0));
  while (doc) {
    found.push(doc);
    doc = getDoc(index, docId(path, found.length));
  }
  return found;
}

function getDoc({ docs }: NoteSearchIndex, id: string): SearchDoc | undefined {
  return docs.getStoredFields(id) as SearchDoc | undefined;
}

function docId(path: string, part: number): string {
  return part === 0 ? path : `${path}\0${part}`;
}

function readText(index: NoteSearchIndex, path: string): string {
  return findDocs(index, path)
    .map(({ content }) => content)
    .join("")
    .normalize("NFC");
}
