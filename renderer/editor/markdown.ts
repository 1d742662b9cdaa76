import {
  deleteMarkupBackward,
  insertNewlineContinueMarkupCommand,
  markdown,
} from "@codemirror/lang-markdown";
import { syntaxTree } from "@codemirror/language";
import { type EditorState, Prec } from "@codemirror/state";
import { keymap } from "@codemirror/view";
import { styleTags, Tag, tags } from "@lezer/highlight";
import { GFM, type MarkdownConfig } from "@lezer/markdown";

/** The marks of list items, apart from the other marks. */
export const listMark = Tag.define(tags.processingInstruction);

const CODE_NODE_NAMES: ReadonlySet<string> = new Set([
  "InlineCode",
  "FencedCode",
  "CodeBlock",
  "CodeText",
  "CodeMark",
  "CodeInfo",
]);

const CLOSING_BRACKET = 93;
const OPENING_PAREN = 40;

/** Where the notes' Markdown differs from the usual one, in the editor as in the reading view. */
const NOTE_DIALECT: MarkdownConfig = {
  // "- " typed below a line would make it a heading.
  remove: ["SetextHeading"],
  // A link needs its address: "[sic]" is none, and "[[Psalm 23]]" is one of another kind.
  parseInline: [
    {
      name: "PlainBracket",
      before: "LinkEnd",
      parse: (context, next, position) =>
        next === CLOSING_BRACKET && context.char(position + 1) !== OPENING_PAREN
          ? position + 1
          : -1,
    },
  ],
  props: [styleTags({ ListMark: listMark })],
};

/** The notes' Markdown. Enter goes on with a list or quote, and ends it on an empty item. */
export const noteMarkdown = [
  markdown({ extensions: [GFM, NOTE_DIALECT], completeHTMLTags: false, addKeymap: false }),
  Prec.high(
    keymap.of([
      { key: "Enter", run: insertNewlineContinueMarkupCommand({ nonTightLists: false }) },
      { key: "Backspace", run: deleteMarkupBackward },
    ]),
  ),
];

/** Whether the character before a position belongs to code. */
export function posInsideCode(state: EditorState, position: number): boolean {
  const innermost = syntaxTree(state).resolveInner(position, -1);
  for (let node: typeof innermost | null = innermost; node; node = node.parent) {
    if (CODE_NODE_NAMES.has(node.name)) return true;
  }
  return false;
}
