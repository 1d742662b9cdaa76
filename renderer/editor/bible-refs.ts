import { syntaxTree } from "@codemirror/language";
import { type EditorState, StateEffect } from "@codemirror/state";
import { Decoration } from "@codemirror/view";
import type { VerseRef } from "../../shared/bible/records";
import type { BibleRefParser } from "../../shared/bible/references";
import { findFrontmatterRange } from "./frontmatter";
import type { Holder } from "./holder";
import { decorateVisible } from "./visible-decorations";

/** Where a reference is no reference: in code, addresses and HTML. */
const BIBLE_REF_EXCLUDED_NODES: ReadonlySet<string> = new Set([
  "FencedCode",
  "CodeBlock",
  "InlineCode",
  "URL",
  "Autolink",
  "CommentBlock",
  "HTMLBlock",
  "HTMLTag",
  "ProcessingInstruction",
]);

/** Tells the marks that the parser is there now. */
export const bibleRefsRecomputeEffect = StateEffect.define<null>();

/** Marks Bible references, as soon as the holder has a parser. */
export function bibleRefDecorationPlugin(parser: Holder<BibleRefParser | null>) {
  return decorateVisible(
    ({ state, visibleRanges }) => {
      const scan = parser.current?.scan;
      if (!scan) return Decoration.none;
      const marks = visibleRanges.flatMap(({ from, to }) => {
        const excluded = listExcludedRanges(state, from, to);
        return scan(state.sliceDoc(from, to))
          .map(({ start, end, ref }) => markRef(ref).range(from + start, from + end))
          .filter((mark) => !excluded.some(({ from, to }) => mark.from >= from && mark.from < to));
      });
      return Decoration.set(marks);
    },
    ({ transactions }) =>
      transactions.some(({ effects }) => effects.some((e) => e.is(bibleRefsRecomputeEffect))),
  );
}

function listExcludedRanges(state: EditorState, from: number, to: number) {
  const frontmatter = findFrontmatterRange(state.doc);
  const ranges: { from: number; to: number }[] = frontmatter ? [frontmatter] : [];
  syntaxTree(state).iterate({
    from,
    to,
    enter({ name, from, to }) {
      if (!BIBLE_REF_EXCLUDED_NODES.has(name)) return;
      ranges.push({ from, to });
      return false;
    },
  });
  return ranges;
}

function markRef({ book, chapter, verse, endVerse }: VerseRef) {
  const attributes: Record<string, string> = { "data-book": book, "data-chapter": `${chapter}` };
  if (verse !== undefined) attributes["data-verse"] = `${verse}`;
  if (endVerse !== undefined) attributes["data-end-verse"] = `${endVerse}`;
  return Decoration.mark({ class: "cm-bible-ref", attributes });
}
