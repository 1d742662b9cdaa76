import { type EditorView, ViewPlugin } from "@codemirror/view";
import { tags } from "@lezer/highlight";
import { livePreviewHighlight } from "./theme";

const MARKDOWN_LINK = livePreviewHighlight.style([tags.link]);
const UNDERLINED = `.cm-wikilink, .cm-bible-ref, .cm-underline, .${MARKDOWN_LINK}`;

/**
 * Ends the line below a link with the last word of a row. In an editor the blank behind that word has its place in
 * the row, and so a line of its own. It is only painted in another way: no element changes, and no row.
 */
export const rowEnds = ViewPlugin.define((view) => {
  if (!CSS.highlights) return {}; // an older browser draws the line below the blank, too
  const painted = CSS.highlights.get("row-end") ?? new Highlight(); // those of all editors
  CSS.highlights.set("row-end", painted);
  let shown: StaticRange[] = [];
  const request = {
    read: ({ contentDOM }: EditorView) =>
      Array.from(contentDOM.querySelectorAll(UNDERLINED)).flatMap(listRowEnds),
    write(blanks: StaticRange[]) {
      // At most letters none changes, and to paint them takes longer than all the rest here.
      if (blanks.length === shown.length && blanks.every((blank, i) => blank === shown[i])) return;
      for (const blank of shown) painted.delete(blank);
      for (const blank of blanks) painted.add(blank);
      shown = blanks;
    },
  };
  const measure = () => view.requestMeasure(request);
  measure();
  document.fonts.addEventListener("loadingdone", measure); // no update, and yet rows may end elsewhere
  return {
    update: measure,
    destroy() {
      document.fonts.removeEventListener("loadingdone", measure);
      request.write([]);
    },
  };
});

/** Of each link as it stood last: to measure all blanks at each letter would take some milliseconds. */
const knownEnds = new WeakMap<Element, { shape: string; ends: StaticRange[] }>();

/** The blanks behind which a link goes on in the next row. They are the same ones while it stands as it did. */
function listRowEnds(link: Element): StaticRange[] {
  const boxes = Array.from(link.getClientRects()); // in each row one, or several with emphasis among the words
  const lastInRow = boxes.filter(
    ({ top, height }, i) => (boxes[i + 1]?.top ?? 0) > top + height / 2,
  );
  if (lastInRow.length === 0) return [];
  const shape = [link.textContent, ...boxes.map(({ width }) => width)].join();
  const known = knownEnds.get(link);
  const isSame = known?.shape === shape;
  if (isSame && known.ends.every(({ startContainer }) => link.contains(startContainer))) {
    return known.ends;
  }
  const ends = measureRowEnds(link, lastInRow);
  knownEnds.set(link, { shape, ends });
  return ends;
}

function measureRowEnds(link: Element, lastInRow: readonly DOMRect[]): StaticRange[] {
  const blanks = listBlanks(link);
  const isHebrew = link.matches("[dir=rtl] *");
  const range = new Range();
  return lastInRow.flatMap(({ top, height, left, right }) => {
    const last = blanks.findLast(({ text, index }) => {
      range.setStart(text, index);
      range.setEnd(text, index + 1);
      return range.getBoundingClientRect().top < top + height / 2;
    });
    const place = range.getBoundingClientRect();
    const distance = isHebrew ? place.left - left : right - place.right;
    return last && distance < 1 ? [new StaticRange(range)] : []; // a row may also end with a hyphen
  });
}

function listBlanks(link: Element): { text: Text; index: number }[] {
  const blanks = [];
  const texts = document.createTreeWalker(link, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    for (const { index } of text.data.matchAll(/ /g)) blanks.push({ text, index });
  }
  return blanks;
}
