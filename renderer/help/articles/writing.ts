import type { CategoryArticle } from "../articles";

export const writing: readonly CategoryArticle[] = [
  {
    id: "formatting",
    title: "Format text",
    summary: "Bold, italic, headings and lists, with keys or with a few plain characters.",
    body: `Select words and press a key; press it again to take the format away.

- **⌘B** — bold
- **⌘I** — italic
- **⌘U** — underline
- **⌘⇧X** — crossed out

The rest is typed. Begin a line with # and a blank for a heading, with a hyphen and a blank for a list, with > for a quotation. Hashes and stars hide as soon as you go on; the source view shows all marks. All of it is Markdown, which other programs understand.`,
  },
  {
    id: "slash-menu",
    title: "The slash menu",
    summary: "Type / in a note for everything that can be put there, without leaving the keys.",
    body: `Type / at the start of a line or behind a blank, then a few letters of what you want. Arrow keys choose, Enter takes it, and Esc leaves the slash as you typed it.

- **Blocks** — headings, lists, tables, callouts, code and dividers.
- **Links** — "Link to note" lets you pick one, "Insert Bible reference" shows the books of the Bible.
- **Files** — "Image", "PDF", "Audio", "Video" or any other attachment.
- **Recordings** — "Record audio" and "Record video" begin at once.
- **Dates** — "Insert today's date".`,
  },
  {
    id: "verse-references",
    title: "References that link themselves",
    summary: "Write John 3:16 in a note, and the passage is a moment away while you write.",
    body: `Quillmarsh knows the books of the Bible with their usual short names. Romans 8:28, Ps 23 and 1 Cor 13:4-7 all work without any marks.

- **Read it** — rest the pointer on a reference for a card with the passage.
- **Compare** — choose another translation on the card.
- **Quote it** — click the text on the card, and it stands below the line. A reference with a line to itself gives way to it.
- **Look deeper** — with a lexicon from the library, marked words tell of the Hebrew or Greek behind them.

On a page to read, only a reference in double square brackets leads to its passage: [[John 3:16]].

Each reference also counts: the heatmap and the chapters themselves show where your notes cite them.`,
  },
  {
    id: "callouts",
    title: "Set words apart in callouts",
    summary: "An insight, a warning or a quotation gets a box, an icon and a title of its own.",
    body: `Type / and choose "Note block", "Insight", "Important" or "Quote block". Type a title, go to the next line, and write.

In the file a callout is a quotation whose first line names its kind: > [!tip] and a title. Every further line begins with >. Press Enter twice, and you write on below the callout.

Many other names work, too: *warning* looks like Important, *question* like an Insight. A name that isn't known looks like a note.`,
  },
  {
    id: "linking-notes",
    title: "Link notes to each other",
    summary: "Put a note's name in double square brackets, and a click leads there.",
    body: `Type [[My shepherd]] to link to the note with that name, or choose "Link to note" in the slash menu to pick one.

- **Other words** — [[My shepherd|the shepherd]] shows only the second part.
- **A place in it** — [[My shepherd#Questions]] names a heading.
- **A new tab** — hold ⌘ or ⇧ while you click.

If there is no such note yet, a click offers to make it. When you rename a note, links to it in other notes keep the old name: **Outgoing links** in the right sidebar lists those that lead nowhere.`,
  },
  {
    id: "attachments",
    title: "Pictures, PDFs and other files",
    summary: "Paste a screenshot or drop a scan into a note; it is copied into your study.",
    body: `Paste or drop pictures, PDFs, sound and video right where you want them. To use a file that the study already has, type / and choose "Image", "PDF", "Audio", "Video" or "Attach file".

The file itself lies in the folder \`attachments\`, unless the settings name another. The note only says ![[its name]], which you see when the caret is there.

A right click on a picture or player opens the file in its usual program, shows it in its folder, or deletes it.`,
  },
  {
    id: "tables-and-more",
    title: "Tables, footnotes, formulas and tags",
    summary:
      "Tables are edited in place. Footnotes and formulas stay in the note as you write them.",
    body: `Type / and choose "Table", then type over its headings. Tab goes from cell to cell, and adds a row behind the last one. A right click on a cell adds, removes and aligns rows and columns. Cells that you copy from a spreadsheet fill the table from the one with the caret on.

- **Tags** — write #prayer in the text, or add tags to the properties. The graph can show the notes of one tag alone.
- **Footnotes** — "Footnote" writes the mark and its text. Quillmarsh shows both just as written, other Markdown programs number them.
- **Formulas** — stand between dollar signs and also show as written.`,
  },
  {
    id: "selection-actions",
    title: "Work on selected words",
    summary: "Select a passage to link it, to give it a note of its own, or to have it rewritten.",
    body: `A small bar appears above selected words:

- **"Link to note"** — makes them a link to a note that you pick.
- **"Move to new note"** — takes them out into a note of their own, and leaves a link.
- **"Insert note here"** — brings in the text of another note.

With an AI model set up, the bar also offers **Make it Better**, **Elaborate** and **Shorten**, or takes your own instruction. The new text grows in the place of the old one; then keep it, discard it or try again.`,
  },
  {
    id: "find-and-replace",
    title: "Find and replace in a note",
    summary: "Look for words in the open note, and change one of them or all at once.",
    body: `Press ⌘F to find, or ⌘⇧H to replace. Type what you look for; Enter goes to the next place.

- **"Match case"** — tells capitals from small letters.
- **"Whole words"** — finds *sin*, but not *since*.
- **"Pattern"** — takes a regular expression.
- **"Replace all"** — changes every place in this note. ⌘Z takes it back.

This works where you write, not in a note shown as a page. To search all notes at once, use the search panel in the left sidebar.`,
  },
  {
    id: "typography-and-spelling",
    title: "Smart typography and spelling",
    summary: "Straight quotes turn into curly ones as you type, and unknown words are underlined.",
    body: `With "Smart typography" Quillmarsh sets proper characters while you write: curly quotes, a dash for two hyphens, an ellipsis for three dots. If one of them is wrong, ⌘Z takes it away.

"Spell check" underlines English words that it doesn't know; on Linux, only where the system speaks English. Hold Shift and right-click such a word to correct it. All this works on your machine and sends nothing away.

Switch both on or off under Settings → General. The change counts at once.`,
  },
];
