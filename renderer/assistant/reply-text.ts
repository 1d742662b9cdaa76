import type { BibleBook, VerseRef } from "../../shared/bible/records";
import { type BibleRefParser, createBibleRefParser } from "../../shared/bible/references";
import { isFullOfMarks } from "../../shared/markdown-text";

/** A piece of a block's text: a Bible reference as the reply writes it, or what stands between. */
export type ChatRefSegment =
  { kind: "text"; text: string } | { kind: "ref"; text: string; ref: VerseRef };

/** Finds the references in a text, save for those in links and code. */
export function splitChatBibleRefs(text: string, books: readonly BibleBook[]): ChatRefSegment[] {
  if (text === "") return [];
  if (books.length === 0 || isFullOfMarks(text)) return [{ kind: "text", text }];
  const matches = parserFor(books).scan(text);
  const masked = matches.length > 0 ? buildMaskedRanges(text) : [];
  const segments: ChatRefSegment[] = [];
  let from = 0;
  for (const { start, end, ref } of matches) {
    if (isMasked(masked, start, end)) continue;
    if (start > from) segments.push({ kind: "text", text: text.slice(from, start) });
    segments.push({ kind: "ref", text: text.slice(start, end), ref });
    from = end;
  }
  if (from < text.length) segments.push({ kind: "text", text: text.slice(from) });
  return segments;
}

const parsers = new WeakMap<readonly BibleBook[], BibleRefParser>();

function parserFor(books: readonly BibleBook[]): BibleRefParser {
  const parser = parsers.get(books) ?? createBibleRefParser(books);
  parsers.set(books, parser);
  return parser;
}

type Range = [start: number, end: number];

const MASKS = [
  /\[\[[^\]\n]+\]\]/g, // a wiki link
  /!\[[^\]\n]*\]\([^)\n]*\)/g, // an image
  /\[[^\]\n]+\]\([^)\n]*\)/g, // a link
  /`[^`\n]+`/g,
  /```[\s\S]*?```/g,
];

function buildMaskedRanges(text: string): Range[] {
  const found = MASKS.flatMap((pattern) =>
    Array.from(
      text.matchAll(pattern),
      ({ index, 0: match }): Range => [index, index + match.length],
    ),
  );
  const merged: Range[] = [];
  for (const [start, end] of found.sort((a, b) => a[0] - b[0] || a[1] - b[1])) {
    const last = merged.at(-1);
    if (last && start <= last[1]) last[1] = Math.max(last[1], end);
    else merged.push([start, end]);
  }
  return merged;
}

function isMasked(ranges: readonly Range[], start: number, end: number): boolean {
  return ranges.some(([from, to]) => start < to && end > from);
}

/** A piece of a text with the one format that it has. */
export type InlinePiece =
  | { kind: "plain" | "code" | "bold" | "italic"; text: string }
  /** Without an address where that would do something else than open a page. */
  | { kind: "link"; text: string; address: string | null };

/** Where two begin at the same place, the upper one counts. Formats don't nest. */
const FORMATS = [
  { kind: "code", pattern: /`([^`]+)`/g },
  { kind: "bold", pattern: /\*\*([^*]+)\*\*/g },
  { kind: "italic", pattern: /(?<!\*)\*([^*\n]+)\*(?!\*)/g },
  { kind: "link", pattern: /\[([^\]]+)\]\(([^)]+)\)/g },
] as const;

export function splitInlineMarkdown(text: string): InlinePiece[] {
  if (isFullOfMarks(text)) return [{ kind: "plain", text }];
  const searches = FORMATS.map((format) => ({ ...format, match: findFrom(format.pattern, 0) }));
  function findFrom(pattern: RegExp, from: number): RegExpExecArray | null {
    pattern.lastIndex = from;
    return pattern.exec(text);
  }

  const pieces: InlinePiece[] = [];
  let from = 0;
  for (;;) {
    let first: { kind: (typeof FORMATS)[number]["kind"]; match: RegExpExecArray } | null = null;
    for (const search of searches) {
      if (search.match && search.match.index < from) search.match = findFrom(search.pattern, from);
      const { kind, match } = search;
      if (match && (!first || match.index < first.match.index)) first = { kind, match };
    }
    if (!first) break;
    const { kind, match } = first;
    const [whole, inner = "", address = ""] = match;
    if (match.index > from) pieces.push({ kind: "plain", text: text.slice(from, match.index) });
    if (kind === "link") {
      const opensPage = /^(https?:|mailto:)/i.test(address);
      pieces.push({ kind, text: inner, address: opensPage ? address : null });
    } else {
      pieces.push({ kind, text: inner });
    }
    from = match.index + whole.length;
  }
  if (from < text.length) pieces.push({ kind: "plain", text: text.slice(from) });
  return pieces;
}
