/**
 * The properties at the top of a note: lines of simple YAML between two lines "---". Notes come from
 * many programs, so a rewrite carries along whatever this reader can't read.
 */

export type FrontmatterScalar = string | number | boolean | null;

/** A list read from a note holds scalars alone. */
export type FrontmatterValue = FrontmatterScalar | FrontmatterValue[];

/** The values by their keys, in the order of the note. */
export type FrontmatterData = Map<string, FrontmatterValue>;

export interface FrontmatterBlock {
  data: FrontmatterData;
  /**
   * For each key that goes on beyond its value in `data` the lines below it, as they stand: a nested
   * map, a text of several lines, list items without indentation.
   */
  skippedLines: Map<string, string[]>;
  start: 0;
  /** Where the text after the block begins; 0 without a block. */
  end: number;
  hasBlock: boolean;
}

export function parseFrontmatter(note: string): FrontmatterBlock {
  const block = findBlock(note);
  const sections = readSections(block?.lines ?? []);
  return {
    data: collectData(sections),
    skippedLines: collectSkippedLines(sections),
    start: 0,
    end: block?.end ?? 0,
    hasBlock: block !== null,
  };
}

/**
 * Finds the front matter in the lines of a note: what stands between its fences, and where the second
 * one ends. The first line there that is no comment has to be a key. Else the note begins with a
 * dividing line, and what follows is its text, which nobody may hide or rewrite.
 */
export function findFrontmatter(note: Iterable<string>): { lines: string[]; to: number } | null {
  const lines: string[] = [];
  let to = -1;
  let hasKey = false;
  for (const line of note) {
    const isFirst = to < 0;
    const isFence = FENCE_RE.test(line);
    to += 1 + line.length;
    if (isFirst) {
      if (!isFence) return null;
    } else if (isFence) {
      return hasKey || lines.length === 0 ? { lines, to } : null;
    } else {
      hasKey ||= FIRST_KEY_RE.test(line);
      if (!hasKey && !COMMENT_RE.test(line)) return null;
      lines.push(line);
    }
  }
  return null;
}

/** Reads the lines between the fences. */
export function parseYamlBlock(lines: string[]): FrontmatterData {
  return collectData(readSections(lines));
}

/** Reads what stands behind a key. */
export function parseInlineValue(raw: string): FrontmatterValue {
  return splitInlineList(raw)?.map(parseScalar) ?? parseScalar(raw);
}

/** The block with both fences, without a line feed behind them. */
export function serializeFrontmatter(data: FrontmatterData): string {
  const lines = Array.from(data, ([key, value]) => serializeProperty(key, value));
  return [FENCE, ...lines.flat(), FENCE].join("\n");
}

export function serializeScalar(value: FrontmatterValue): string {
  if (Array.isArray(value)) return serializeInlineList(value);
  if (typeof value === "number") return serializeNumber(value);
  return typeof value === "string" && needsQuoting(value) ? JSON.stringify(value) : String(value);
}

/** The lines of a note's `topics` that name this one, in a form that is read as one topic. */
export function serializeTopic(name: string): string {
  const inline = `[${name}]`;
  const isReadBack = isSameValue(parseInlineValue(inline), [name]);
  return isReadBack ? `topics: ${inline}` : serializeProperty("topics", [name]).join("\n");
}

/**
 * The note with these properties. What the old block holds beyond them stays: comments and free text
 * in their place, and under each key that is still there the lines that the reader skips.
 */
export function replaceFrontmatter(note: string, data: FrontmatterData): string {
  const block = findBlock(note);
  if (!block) {
    if (data.size === 0) return note;
    const gap = note === "" || note.startsWith("\n") ? "" : "\n";
    return `${serializeFrontmatter(data)}\n${gap}${note}`;
  }
  const rest = note.slice(block.end);
  const lines = rewriteSections(readSections(block.lines), data);
  if (lines.every(isBlank)) return rest.startsWith("\n") ? rest.slice(1) : rest;
  return [FENCE, ...lines, FENCE, rest].join("\n");
}

/**
 * The note with a property's key renamed, its value and all its lines as they were. Nothing changes
 * when the note has the new key already. To `replaceFrontmatter` a rename would look like a removal.
 */
export function renameProperty(note: string, key: string, newKey: string): string {
  const { data, end } = parseFrontmatter(note);
  if (data.has(newKey)) return note;
  const lines = note.slice(0, end).split("\n");
  const renamed = lines.map((line) =>
    KEY_LINE_RE.exec(line)?.[1] === key ? newKey + line.slice(key.length) : line,
  );
  return renamed.join("\n") + note.slice(end);
}

const FENCE = "---";
const FENCE_RE = /^---\s*$/;
const COMMENT_RE = /^\s*#/;
// A key that this reader knows, or one such as "date created: 2026". "3:16 For God" and "https://a.b"
// are none, nor is what begins with a mark of Markdown.
const FIRST_KEY_RE = /^\s*(?:(?!\d+:\d)[\w-]+\s*:(?!\/\/)|[\p{L}\p{N}"'{].*:(?:\s|$))/su;
const KEY_LINE_RE = /^([A-Za-z0-9_-]+)\s*:(.*)$/s;
// Other programs also write keys that this reader doesn't know, such as "date created".
const FOREIGN_KEY_LINE_RE = /^[^\s#-].*:(?:\s|$)/s;
const ITEM_RE = /^\s+-\s+(.*)$/s;
// Indented lines, items, and the bracket that ends a list or map of several lines.
const CONTINUATION_RE = /^(?:\s|-(?:\s|$)|[\]}])/;
const NUMBER_RE = /^-?\d+(?:\.\d+)?$/;
const SPECIAL_RE = /[:#&*!|>'"%@`{}[\],\n\r]/;

/** A key's line and all lines up to the next key. What stands above the first key has "". */
interface Section {
  key: string;
  /** Missing for a key that the note doesn't have yet. */
  value?: FrontmatterValue;
  /** The scalars of the value as they are written. */
  scalars: string[];
  lines: SectionLine[];
}

interface SectionLine {
  text: string;
  /** Read as the value; skipped, but part of the key; or a comment or free text. */
  kind: "value" | "skipped" | "free";
}

function findBlock(note: string): { lines: string[]; end: number } | null {
  const block = findFrontmatter(iterateLines(note));
  return block && { lines: block.lines, end: Math.min(block.to + 1, note.length) };
}

/** One line after another, as every key press in a long note looks for its front matter. */
function* iterateLines(text: string): Generator<string> {
  let start = 0;
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", start)) {
    yield text.slice(start, end);
    start = end + 1;
  }
  yield text.slice(start);
}

function readSections(lines: string[]): Section[] {
  let section: Section = { key: "", scalars: [], lines: [] };
  const sections = [section];
  let openList: FrontmatterScalar[] | null = null;
  let isKeyOver = true;

  for (const line of lines) {
    const text = line.replace(/\r$/, "");
    const [, key, rest = ""] = KEY_LINE_RE.exec(text) ?? [];
    const item = openList && ITEM_RE.exec(text)?.[1];
    if (key !== undefined) {
      openList = isBlank(rest) ? [] : null;
      const scalars = openList ? [] : (splitInlineList(rest) ?? [rest.trim()]);
      const value = openList ?? parseInlineValue(rest);
      section = { key, value, scalars, lines: [{ text, kind: "value" }] };
      sections.push(section);
      isKeyOver = false;
    } else if (openList && typeof item === "string") {
      openList.push(parseScalar(item));
      section.scalars.push(item.trim());
      isKeyOver = false;
      addLine(section, text, "value");
    } else if (!isBlank(text) && !isKeyOver && CONTINUATION_RE.test(text)) {
      addLine(section, text, "skipped");
    } else {
      // A comment may stand amid a key's lines. What is indented below other text belongs to that.
      isKeyOver ||= !isBlank(text) && !text.startsWith("#");
      if (FOREIGN_KEY_LINE_RE.test(text)) openList = null;
      section.lines.push({ text, kind: "free" });
    }
  }
  return sections;
}

/** Blank lines belong to the key when more of it follows them. */
function addLine({ lines }: Section, text: string, kind: SectionLine["kind"]): void {
  for (let i = lines.length - 1; isBlank(lines[i]?.text ?? "-"); i--) {
    (lines[i] as SectionLine).kind = kind;
  }
  lines.push({ text, kind });
}

function collectData(sections: Section[]): FrontmatterData {
  const data: FrontmatterData = new Map();
  for (const { key, value } of sections) if (value !== undefined) data.set(key, value);
  return data;
}

function collectSkippedLines(sections: Section[]): Map<string, string[]> {
  const skippedLines = new Map<string, string[]>();
  for (const { key, scalars, lines } of sections) {
    const skipped = lines.filter(({ kind }) => kind === "skipped");
    const isBlockText = /^[|>]/.test(scalars[0] ?? "");
    const isBeside = ({ text }: SectionLine) =>
      isBlank(text) || (!isBlockText && /^\s*#/.test(text));
    if (skipped.every(isBeside)) skippedLines.delete(key);
    else skippedLines.set(key, textsOf(lines.slice(1).filter(({ kind }) => kind !== "free")));
  }
  return skippedLines;
}

/** The new lines between the fences. */
function rewriteSections(sections: Section[], data: FrontmatterData): string[] {
  const kept: Section[] = [];
  for (const section of sections) {
    const above = kept.at(-1);
    if (!above || data.has(section.key)) kept.push(section);
    else above.lines = above.lines.concat(section.lines.filter(({ kind }) => kind === "free"));
  }
  const oldKeys = new Set(kept.map(({ key }) => key));
  for (const key of data.keys()) {
    if (!oldKeys.has(key)) kept.push({ key, scalars: [], lines: [] });
  }
  const order = ["", ...data.keys()];
  if (Array.from(oldKeys).some((key, i) => key !== order[i])) {
    kept.sort((a, b) => order.indexOf(a.key) - order.indexOf(b.key));
  }
  const [head, first] = kept;
  if (head && first) {
    // Above the first key only comments may stand, or all would be taken for text.
    const end = head.lines.findIndex(({ text }) => !COMMENT_RE.test(text));
    if (end >= 0) first.lines = first.lines.concat(head.lines.splice(end));
  }
  // Of a key that stands there twice the last one counts. The others are left alone.
  const counting = new Map(kept.map((section) => [section.key, section]));
  return kept.flatMap((section) => {
    const value = counting.get(section.key) === section ? data.get(section.key) : undefined;
    return value === undefined ? textsOf(section.lines) : rewriteSection(section, value);
  });
}

function rewriteSection(section: Section, value: FrontmatterValue): string[] {
  const { key, lines } = section;
  const others = textsOf(lines.filter(({ kind }) => kind !== "value"));
  const staysAsItIs = isSameValue(section.value, value) && !isReadWhole(section);
  const rewritten = staysAsItIs ? textsOf(lines) : [...serializeProperty(key, value), ...others];

  const readBack = parseYamlBlock(rewritten).get(key);
  if (!Array.isArray(value) || !Array.isArray(readBack)) return rewritten;
  if (readBack.length === value.length) return rewritten;
  // Items further down, which were in no list before, would join this one. An inline list ends with
  // its line, but a comma in it has to be written as an escape.
  const items = value.map((item) => serializeScalar(item).replaceAll(",", "\\u002c"));
  return [`${key}: [${items.join(", ")}]`, ...others];
}

/** Whether the value tells all that the key's lines do, so that they can be made anew from it. */
function isReadWhole({ scalars, lines }: Section): boolean {
  const end = lines.findLastIndex(({ kind }) => kind !== "free") + 1;
  const hasOthersAmid = lines.slice(0, end).some(({ kind }) => kind !== "value");
  return !hasOthersAmid && scalars.length > 0 && scalars.every(isScalarReadWhole);
}

function isScalarReadWhole(raw: string): boolean {
  const value = parseScalar(raw);
  const withoutLeadingZeros = raw.replace(/^(-?)0+(?=\d)/, "$1");
  if (typeof value === "number") return serializeNumber(value) === withoutLeadingZeros;
  if (raw.startsWith('"')) return parseJsonText(raw) !== null;
  if (raw.startsWith("'")) return /^'[^']*'$/.test(raw);
  // To YAML, what begins so is no plain text, "- " begins a list in the list, " #" a comment, and
  // ": " makes a map.
  return !/^$|^[&*!|>{[%@`#]|^-\s|\s#|:(?:\s|$)/.test(raw);
}

function parseScalar(raw: string): FrontmatterScalar {
  const text = raw.trim();
  if (text.startsWith('"') && text.endsWith('"')) return parseJsonText(text) ?? text.slice(1, -1);
  if (text.startsWith("'") && text.endsWith("'")) return text.slice(1, -1);
  if (text === "true" || text === "false") return text === "true";
  if (text === "null" || text === "~") return null;
  return NUMBER_RE.test(text) ? Number(text) : text;
}

/** The items of a list on one line; `null` for any other value. Quotes don't protect a comma. */
function splitInlineList(raw: string): string[] | null {
  const text = raw.trim();
  if (!text.startsWith("[") || !text.endsWith("]")) return null;
  const inner = text.slice(1, -1);
  return isBlank(inner) ? [] : inner.split(",").map((item) => item.trim());
}

function serializeProperty(key: string, value: FrontmatterValue): string[] {
  if (!Array.isArray(value)) return [`${key}: ${serializeScalar(value)}`];
  if (value.length === 0) return [`${key}: []`];
  return [`${key}:`, ...value.map((item) => `  - ${serializeScalar(item)}`)];
}

function serializeInlineList(items: FrontmatterValue[]): string {
  return `[${items.map(serializeScalar).join(", ")}]`;
}

function needsQuoting(text: string): boolean {
  return text === "" || text !== text.trim() || SPECIAL_RE.test(text) || parseScalar(text) !== text;
}

/** All digits, as "1e+21" would be read as a text. */
function serializeNumber(value: number): string {
  const [, sign = "", first = "", others = "", exponent] =
    /^(-?)(\d)\.?(\d*)e(.+)$/.exec(String(value)) ?? [];
  if (exponent === undefined) return String(value);
  const digits = first + others;
  const places = Number(exponent);
  if (places > 0) return sign + digits.padEnd(places + 1, "0");
  return `${sign}0.${"0".repeat(-places - 1)}${digits}`;
}

function parseJsonText(text: string): string | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

function isSameValue(a: FrontmatterValue | undefined, b: FrontmatterValue): boolean {
  if (!Array.isArray(a) || !Array.isArray(b)) return a === b;
  return a.length === b.length && a.every((item, i) => isSameValue(item, b[i] ?? null));
}

function textsOf(lines: SectionLine[]): string[] {
  return lines.map(({ text }) => text);
}

function isBlank(line: string): boolean {
  return line.trim() === "";
}
