import { syntaxTree } from "@codemirror/language";
import { type EditorState, StateEffect } from "@codemirror/state";
import { Decoration, EditorView } from "@codemirror/view";
import type { VerseRef } from "../../shared/bible/records";
import type { BibleRefParser } from "../../shared/bible/references";
import { findFrontmatterRange } from "./frontmatter";
import type { Holder } from "./holder";
import { decorateVisible } from "./visible-decorations";
import { listWikiLinks, type WikiLinkPlace } from "./wiki-links";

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

const LINE_PART_RE = /\S(?:.*\S)?/g;

/** Tells the marks that the parser is there now. */
export const bibleRefsRecomputeEffect = StateEffect.define<null>();

/** Marks Bible references, as soon as the holder has a parser. */
export function bibleRefDecorationPlugin(parser: Holder<BibleRefParser | null>) {
  return decorateVisible(
    (view) =>
      Decoration.set(
        listReferences(view, parser.current).flatMap(({ from, to, ref }) =>
          // In a new line what is set in before the number is none of it.
          Array.from(view.state.sliceDoc(from, to).matchAll(LINE_PART_RE), ({ index, 0: part }) =>
            markRef(ref).range(from + index, from + index + part.length),
          ),
        ),
      ),
    ({ transactions }) =>
      transactions.some(({ effects }) => effects.some((e) => e.is(bibleRefsRecomputeEffect))),
  );
}

/** Tells when and at which height the pointer comes upon a marked reference, and when it leaves. */
export function makeBibleHoverHandler(
  onHover: (mark: HTMLElement, pointerY: number) => void,
  onLeave: () => void,
) {
  return EditorView.domEventHandlers({
    mouseover({ target, clientY }) {
      const mark = findMark(target);
      if (mark) onHover(mark, clientY);
    },
    mouseout({ target, relatedTarget }) {
      const mark = findMark(target);
      if (mark && !(relatedTarget instanceof Node && mark.contains(relatedTarget))) onLeave();
    },
  });
}

function findMark(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(".cm-bible-ref") : null;
}

/** A reference in a note's text. */
export interface PlacedReference {
  from: number;
  to: number;
  ref: VerseRef;
}

/** The references in view. */
export function listReferences(
  { state, visibleRanges }: EditorView,
  parser: BibleRefParser | null,
): PlacedReference[] {
  if (!parser) return [];
  return visibleRanges.flatMap(({ from, to }) => {
    const excluded = listExcludedRanges(state, from, to);
    const links = listWikiLinks(state, from, to);
    return parser
      .scan(state.sliceDoc(from, to))
      .map(({ start, end, ref }) => ({ from: from + start, to: from + end, ref }))
      .filter((found) => !excluded.some(({ from, to }) => found.from >= from && found.from < to))
      .filter((found) => !links.some((link) => isPartOfLink(found, link, state)));
  });
}

/** Whether a link says more than the reference: `[[Matthew 5–7]]` leads to a note. */
function isPartOfLink({ from, to }: PlacedReference, link: WikiLinkPlace, state: EditorState) {
  if (from < link.from || to > link.to) return false;
  const words = state.sliceDoc(link.textFrom, link.textTo).trim();
  return ![words, link.target].includes(state.sliceDoc(from, to));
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

function markRef({ book, chapter, verse, endChapter, endVerse }: VerseRef) {
  const attributes: Record<string, string> = { "data-book": book, "data-chapter": `${chapter}` };
  if (verse !== undefined) {
    attributes["data-verse"] = `${verse}`;
    attributes["data-tooltip-placement"] = "above"; // a link's tip, as the card stands below
  }
  if (endChapter !== undefined) attributes["data-end-chapter"] = `${endChapter}`;
  if (endVerse !== undefined) attributes["data-end-verse"] = `${endVerse}`;
  return Decoration.mark({ class: "cm-bible-ref", attributes });
}

/** What a mark says; `null` for a whole chapter. */
export function readRefFromElement({ dataset }: HTMLElement): VerseRef | null {
  const { book, chapter, verse, endChapter, endVerse } = dataset;
  if (!book || !chapter || !verse) return null;
  return {
    book,
    chapter: Number(chapter),
    verse: Number(verse),
    ...(endChapter && { endChapter: Number(endChapter) }),
    ...(endVerse && { endVerse: Number(endVerse) }),
  };
}

export function sameRef(a: VerseRef, b: VerseRef): boolean {
  const keys = ["book", "chapter", "verse", "endChapter", "endVerse"] as const;
  return keys.every((key) => a[key] === b[key]);
}
