import type { EditorState, Text } from "@codemirror/state";
import { posInsideCode } from "./markdown";

/** What must stay as it is typed. */
type PlainPart = "code" | "address";

/** `<img src="`, `</u`, `<!-`: a tag or comment that isn't closed yet. */
const OPEN_TAG_RE = /<[a-z/!][^<>]*$/i;
/** Where a link leads to: `](notes/a`, `[[Ruth's kin`. */
const OPEN_TARGET_RE = /\]\([^\s()]*$|\[\[[^[\]|]*$/;
/** `title: "Ruth"`, or what goes on below such a line. */
const PROPERTY_RE = /^(?:[^\s:#-]\S*:(?:\s|$)|\s|- |#)/;
const WEB_ADDRESS_RE = /\b(?:[a-z][a-z\d+.-]{0,20}:\/\/|www\.).*/i;

/**
 * Whether what is typed at a position goes on with code, a tag or an address. The line up to there
 * tells, as most of these are none to Markdown until they are complete.
 */
export function findPlainPart(state: EditorState, position: number): PlainPart | null {
  if (posInsideCode(state, position)) return "code";
  const { from, number } = state.doc.lineAt(position);
  const before = state.sliceDoc(from, position);
  if (isInFrontMatter(state.doc, number, before)) return "code";
  if (isInOpenCode(before) || OPEN_TAG_RE.test(before)) return "code";
  if (OPEN_TARGET_RE.test(before)) return "address";
  const [address] = WEB_ADDRESS_RE.exec(before.split(/[\s"“”]/).at(-1) ?? "") ?? [];
  return address !== undefined && !closesBracket(address) ? "address" : null;
}

/** Whether front matter has begun above a line, and still goes on there. */
function isInFrontMatter(doc: Text, lineNumber: number, before: string): boolean {
  if (lineNumber === 1 || doc.line(1).text.trimEnd() !== "---") return false;
  for (let number = 2; number < lineNumber; number++) {
    if (!PROPERTY_RE.test(doc.line(number).text)) return false;
  }
  return PROPERTY_RE.test(before) || !before.includes(" ");
}

/** Whether a code span has begun: as many backticks again will end it. */
function isInOpenCode(text: string): boolean {
  let opening: string | null = null;
  for (const [ticks] of text.matchAll(/\\.|`+/g)) {
    if (ticks.startsWith("\\")) continue;
    if (opening === null) opening = ticks;
    else if (ticks === opening) opening = null;
  }
  return opening !== null;
}

/** Whether an address has ended with a bracket that was open before it. */
function closesBracket(address: string): boolean {
  let open = 0;
  for (const [bracket] of address.matchAll(/[()]/g)) {
    open += bracket === "(" ? 1 : -1;
    if (open < 0) return true;
  }
  return false;
}
