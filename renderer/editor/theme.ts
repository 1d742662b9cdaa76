import { HighlightStyle } from "@codemirror/language";
import { EditorView } from "@codemirror/view";
import { tags } from "@lezer/highlight";
import { listMark } from "./markdown";

/** The blue of wiki links, as whatever can be followed looks alike. */
const LINK_COLOR = "var(--color-codex-link)";

/** The dock lies on the text's lower edge. What is written or found stays so far above that, in px. */
const DOCK_MARGIN = 64;

/** Room above the first line, and above each that is scrolled to: below the title lies a shadow. */
const TOP_MARGIN = 32;

// Made once: the page keeps the styles of each theme for good, and looks through them at every layout.
export const livePreviewTheme = makeTheme(false);
export const sourceTheme = makeTheme(true);

/** What all views share. The classes of the decorations have their styles in editor.css. */
function makeTheme(sourceMode: boolean) {
  const fontFamily = sourceMode ? "var(--font-source)" : "var(--font-note)";
  const theme = EditorView.theme(
    {
      "&": {
        height: "100%",
        color: "var(--color-codex-text)",
        backgroundColor: "transparent",
        fontFamily,
      },
      "&.cm-focused": { outline: "none" },
      ".cm-scroller": {
        fontFamily,
        overflowY: "auto",
        scrollbarGutter: "stable", // the column stands still when a note gets long
        padding: `${TOP_MARGIN}px var(--note-margin) 120px`,
        scrollPaddingBlock: `${TOP_MARGIN}px ${DOCK_MARGIN}px`, // for cells: the browser scrolls to them
      },
      ".cm-content": {
        caretColor: "var(--color-codex-accent-strong)",
        minWidth: "0", // a table wider than the pane scrolls alone
        maxWidth: "760px",
        margin: "0 auto",
        padding: "0",
      },
      ".cm-line": { padding: "0" },
      ".cm-placeholder": {
        color: "var(--color-codex-dim)",
        fontStyle: "italic",
        opacity: "0.55",
      },
      ".cm-cursor, .cm-dropCursor": { borderLeftColor: "var(--color-codex-accent-strong)" },
      "&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground, .cm-content ::selection":
        { backgroundColor: "var(--color-codex-selection)" },
      ".cm-activeLine": { backgroundColor: "transparent" },
    },
    { dark: true },
  );
  return [theme, EditorView.scrollMargins.of(() => ({ top: TOP_MARGIN, bottom: DOCK_MARGIN }))];
}

const heading = (level: 1 | 2 | 3 | 4 | 5 | 6) => tags[`heading${level}`];

// Callouts are quotes to Markdown, but not to the reader.
const QUOTE_COLOR = "var(--quote-color, var(--color-codex-muted))";

/** Of two styles that meet in one word, the later one wins: emphasis in a quote stays emphasis. */
export const livePreviewHighlight = HighlightStyle.define([
  {
    tag: tags.quote,
    fontStyle: "var(--quote-style, italic)",
    color: QUOTE_COLOR,
  },
  { tag: heading(1), fontSize: "1.9em", fontWeight: "600", lineHeight: "1.25" },
  { tag: heading(2), fontSize: "1.5em", fontWeight: "600", lineHeight: "1.3" },
  { tag: heading(3), fontSize: "1.25em", fontWeight: "600" },
  { tag: heading(4), fontSize: "1.1em", fontWeight: "600" },
  { tag: heading(5), fontSize: "1em", fontWeight: "600" },
  {
    tag: heading(6),
    fontSize: "0.95em",
    fontWeight: "600",
    color: "var(--color-codex-muted)",
  },
  { tag: tags.strong, fontWeight: "700", color: "var(--color-codex-text)" },
  { tag: tags.emphasis, fontStyle: "italic", color: "var(--color-codex-text)" },
  { tag: tags.link, color: LINK_COLOR, textDecoration: "underline" },
  { tag: tags.url, color: LINK_COLOR },
  {
    tag: tags.monospace,
    fontFamily: "var(--font-source)",
    color: "var(--color-codex-accent-muted)",
  },
  { tag: tags.meta, color: "var(--color-codex-dim)" },
  { tag: tags.contentSeparator, color: "var(--color-codex-dim)" },
  { tag: listMark, color: "var(--color-codex-muted)" },
  { tag: tags.strikethrough, textDecoration: "line-through", color: "var(--color-codex-dim)" },
]);

export const sourceHighlight = HighlightStyle.define([
  { tag: tags.quote, color: QUOTE_COLOR },
  { tag: tags.heading, fontWeight: "600", color: "var(--color-codex-accent-strong)" },
  { tag: [tags.strong, tags.emphasis], color: "var(--color-codex-text)" },
  { tag: [tags.link, tags.url], color: LINK_COLOR },
  { tag: tags.monospace, color: "var(--color-codex-accent-muted)" },
  { tag: [tags.meta, tags.contentSeparator], color: "var(--color-codex-dim)" },
  { tag: listMark, color: "var(--color-codex-muted)" },
]);
