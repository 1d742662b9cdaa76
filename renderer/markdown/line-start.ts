import { CALLOUT_MARK_RE } from "./callout-grammar";
import { countColumns, LIST_MARK } from "./indented-code";

/** What stands before the words of a line. */
interface LineStart {
  /** The marks of the quotes that it is in. */
  quote: string;
  /** The blanks behind them. */
  margin: string;
  /** How many columns those take: a tab leads to the next fourth one. */
  indent: number;
  /** Of a list item, without its box to tick. */
  item: string;
  box: string;
  /** Of a heading. */
  heading: string;
  /** Of a callout's title. */
  callout: string;
  /** All of it together. */
  length: number;
}

/** Whether what stands at a place of a line is set in by four blanks or a tab. It begins no heading and no quote. */
export function isSetIn(text: string, place: number): boolean {
  return /(?: {4}|\t)$/.test(text.slice(0, place));
}

const LINE_START_RE = new RegExp(
  String.raw`^((?: {0,3}> ?)*)(\s*)(?:(${LIST_MARK} +)(\[[ xX]\] +)?|(#{1,6} +))?`,
);

export function readLineStart(text: string): LineStart {
  const [marks = "", quote = "", margin = "", item = "", box = "", hashes = ""] =
    LINE_START_RE.exec(text) ?? [];
  const heading = isSetIn(text, quote.length + margin.length) ? "" : hashes;
  const start = marks.slice(0, marks.length - hashes.length) + heading;
  const canBeCallout = quote !== "" && item === "" && heading === "";
  const [callout = ""] = (canBeCallout && CALLOUT_MARK_RE.exec(text.slice(start.length))) || [];
  const length = start.length + callout.length;
  return { quote, margin, indent: countColumns(margin), item, box, heading, callout, length };
}
