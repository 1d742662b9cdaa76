import { serializeTopic } from "../front-matter";
import type { PlainVerse, VerseRef } from "./records";

/** A topic's name takes no more of a file name than this. */
const TOPIC_SEGMENT_LIMIT = 60;

/** How a verse or range is written in links, front matter and highlights: "John 3:16-18", "John 3:16-4:2". */
export function formatVerseSpec(ref: VerseRef): string {
  return formatWith(":", ref);
}

/** The same for file names, which can't hold a colon: "John 3.16-18". */
function formatVerseFilename(ref: VerseRef): string {
  return formatWith(".", ref);
}

/** The file name of a note about a verse, without its extension: "Grace — John 1.16". */
export function buildVerseNoteBaseName(ref: VerseRef, topicName?: string): string {
  const verse = formatVerseFilename(ref);
  if (!topicName) return verse;
  const isShort = topicName.length <= TOPIC_SEGMENT_LIMIT;
  const topic = isShort ? topicName : `${topicName.slice(0, TOPIC_SEGMENT_LIMIT).trimEnd()}…`;
  return `${topic} — ${verse}`;
}

/**
 * Verses as a quotation, a line each, with their source as a link below. Those that the translation leaves out
 * have no words, and no line.
 */
export function formatVerseAsBlockquote(
  ref: VerseRef,
  verses: readonly Pick<PlainVerse, "text">[],
  translation = "KJV",
): string {
  const lines = verses.flatMap(({ text }) => (text.trim() === "" ? [] : `> ${text.trim()}`));
  return [...lines, `— [[${formatVerseSpec(ref)}]] (${translation})`].join("\n");
}

interface VerseNoteOptions {
  topicName?: string;
  headingPrefix?: string;
  now?: Date;
}

/** The text with which a new note about a verse begins. */
export function composeVerseNoteSeed(
  ref: VerseRef,
  { topicName, headingPrefix = "", now = new Date() }: VerseNoteOptions = {},
): string {
  const spec = formatVerseSpec(ref);
  const prefix = headingPrefix.trim();
  return [
    "---",
    `verse: ${spec}`,
    ...(topicName ? [serializeTopic(topicName)] : []),
    `created: ${now.toISOString().slice(0, 10)}`,
    "---",
    "",
    `# ${prefix ? `${prefix} — ` : ""}[[${spec}]]`,
    "",
    "",
  ].join("\n");
}

function formatWith(mark: string, ref: VerseRef): string {
  const { book, chapter, verse, endChapter = chapter, endVerse } = ref;
  if (verse === undefined) return `${book} ${chapter}`;
  const start = `${book} ${chapter}${mark}${verse}`;
  if (endVerse && endChapter !== chapter) return `${start}-${endChapter}${mark}${endVerse}`;
  return endVerse && endVerse !== verse ? `${start}-${endVerse}` : start;
}
