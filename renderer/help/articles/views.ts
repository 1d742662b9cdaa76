import type { CategoryArticle } from "../articles";

export const views: readonly CategoryArticle[] = [
  {
    id: "live-preview",
    title: "Live preview",
    summary: "The usual way to write: the page looks finished while you are still working on it.",
    body: `Headings are large, links to notes can be clicked, pictures and tables show, and the marks of Markdown hide. Put the caret into a word, and you can edit it like any other text.

A note opens this way unless you have chosen another view. To come back from anywhere, run "View note in live preview" in the command palette, which opens with ⌘P.

The size of the text and the space between its lines are under Settings → Editor.`,
  },
  {
    id: "source-mode",
    title: "Source mode",
    summary: "See a note exactly as it stands in its file, with every mark and all properties.",
    body: `Run "Toggle source mode" in the command palette. Nothing is hidden now: you see the stars around bold words, the lines of a table, and the properties between two lines of hyphens at the top.

This helps when something looks odd in live preview, or when you paste text from elsewhere.

To begin every session this way, switch on "Source mode" under Settings → General. That one setting waits for the next start.`,
  },
  {
    id: "reading-mode",
    title: "Reading mode",
    summary:
      "A note as a quiet page: nothing to edit, and nothing that you can change by accident.",
    body: `Run "View note in reading mode", or press ⌘E. Links, pictures and recordings work as ever, and the outline in the right sidebar leads to each heading.

Some things show just as written on this page: Bible references without brackets, highlights between equals signs, footnotes, formulas, task boxes and tags.

Press ⌘E until you are back in live preview, and you go on at the same place.`,
  },
  {
    id: "chapter-pages",
    title: "Long chapters as book pages",
    summary: "Chapters of a book get larger letters, a book's typeface and room to breathe.",
    body: `Books from the resource library come as notes, one for each chapter. In reading mode they are set like a printed book, and the page numbers of the printed edition stay out of the way.

Any long note of yours can look like that. Run "Toggle source mode", and add one line among the properties at the top, between the two lines of hyphens: *type: chapter*. Where there are none, write three hyphens above and below it.

Then run "View note in reading mode". Quillmarsh remembers where you were reading when you come back to the tab.`,
  },
  {
    id: "mind-map",
    title: "See a note as a mind map",
    summary:
      "Headings and list items become branches, so you see the shape of a long note at once.",
    body: `Run "View note as mind map" in the command palette, or press ⌘E until it shows.

- **Fold** — click the ring at a branch to hide what is behind it, or to see it again. A long note begins with its larger branches, and a filled ring has more behind it.
- **Move** — drag the map; turn the wheel to come closer.
- **Follow** — click a link to open its note.

The map always says what the note says. To change it, go back to the text: a list item that is indented becomes a smaller branch.`,
  },
  {
    id: "cycle-views",
    title: "Change the view with one key",
    summary: "⌘E goes through all ways to see a note, one after the other.",
    body: `Press ⌘E to go from live preview to the reading page, the mind map, slides and the source, and then back to the start. The name of the view stands in the corner of the pane.

The view counts for all notes that you have open, so you can read through several tabs without changing each.

Every view also has a command of its own. Press ⌘P and type *view note* to see most of them.`,
  },
];
