import type { CategoryArticle } from "../articles";

export const bible: readonly CategoryArticle[] = [
  {
    id: "move-through-bible",
    title: "Move through the Bible",
    summary: "From chapter to chapter, or straight to any of the sixty-six books.",
    body: `The arrows beside a chapter's title lead to the one before and the one after. What you open from elsewhere gets a tab of its own, so you find your way back.

For another book, run "Show Bible verses". The left sidebar lists both testaments: type to find a book, click it, and choose a chapter. "Read the Bible" at the top goes on where you left off.

While you read, the right sidebar has the books and chapters, too. Chapters open in tabs, so you can keep several at hand.`,
  },
  {
    id: "search-scripture",
    title: "Search Scripture",
    summary: "Find every verse that holds certain words, and see them drawn as a graph.",
    body: `Type into the field above any chapter.

- **love mercy** — verses with both words
- **faith hope, love** — a comma separates alternatives
- **'the good shepherd'** — words in quotation marks stand together

Click a reference to open it in its chapter, or the verse itself to copy, highlight or file it. Beside the results a graph draws the words, the verses that hold them and your own notes on them; click a word there to make it a topic, or a verse to write notes on it. Empty the field to get the chapter back.`,
  },
  {
    id: "verse-bar",
    title: "What you can do with a verse",
    summary: "Select a verse, and a small bar offers to quote, copy, mark or think about it.",
    body: `Click a verse; hold ⇧ and click another one to select all between them.

- **"Write a thought"** (N) — a new note with the verse, filed under a topic.
- **Insert** (I) — puts it into the note that is open beside the Bible.
- **"Copy"** (⌘C) — as a quotation with its reference.
- **"Highlight"** — yellow, blue, pink, and off again.

You can also drag the selected verses into a note or onto a canvas. Esc ends the selection.`,
  },
  {
    id: "highlights",
    title: "Highlight verses",
    summary: "Three colours for what you want to see again when you come back to a chapter.",
    body: `Select a verse and press "Highlight". Press again to go from yellow to blue, to pink, and to none. A right click on a verse offers the same.

What the colours mean is up to you: promises, commands, questions, or three people of one group.

Highlights belong to the study that is open, so another study starts with clean pages. They stay on this machine and are not part of the study's folder.`,
  },
  {
    id: "reading-comfort",
    title: "Make Scripture easy to read",
    summary: "Larger letters, more space between the lines, and no verse numbers if you like.",
    body: `Everything is under Settings → Bible Reader, and counts at once:

- **"Font size"** and **"Line height"** — for tired eyes or a distant screen.
- **"Show verse numbers"** — off for reading at length.
- **"Show topic verse highlights"** — marks verses that the notes of the active topic cite.

Coloured ribbons in the margin do the same more quietly; they are under Settings → Topics. ⌘\\ and ⌘⇧\\ hide the sidebars and leave the page to you.`,
  },
  {
    id: "default-translation",
    title: "Choose your translation",
    summary: "Pick one above any chapter. All pages and cards use it from then on.",
    body: `The name of the translation stands above each chapter. Once you have a second one, a click there chooses between them. The same choice is under Settings → Bible Reader → "Default Bible translation".

It counts everywhere: in the reader, in searches, and on the cards that open over references in your notes. Verses that you have already quoted stay as they are.

The King James Version is built in. Others come from the resource library, and are offered as soon as they are installed.`,
  },
];
