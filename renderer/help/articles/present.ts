import type { CategoryArticle } from "../articles";

export const present: readonly CategoryArticle[] = [
  {
    id: "present-button",
    title: "Present from the dock",
    summary: "One button turns your study into slides: the open note, a few notes, or a topic.",
    body: `Press "Present" in the dock, the little screen at the foot of the window. It asks what you would like to show:

1. The note that you have open.
2. One or more notes of your choice, as one deck.
3. A topic with all its notes.

Arrow keys and the space bar lead through the slides, and so do the buttons below them. For the whole screen hide both sidebars with ⌘\\ and ⌘⇧\\, then choose the full screen in the View menu of the menu bar.`,
  },
  {
    id: "note-to-slides",
    title: "How a note becomes slides",
    summary: "Headings open slides, list items become points, and a quoted verse stands alone.",
    body: `You write no slides. You write a note, and Quillmarsh reads its shape:

- **Title** — the note's name opens the show. A *title* among the properties takes its place, and a *subtitle* stands below.
- **Sections** — each heading of the first two levels begins a slide.
- **Points** — list items and paragraphs fill it, and go on on another slide when there are many. The lines of a song stay lines, and the name of a verse stays with it.
- **Verses** — a quotation with its reference gets a slide to itself.

What is meant for you alone stays in the note: hidden notes (type / and choose "Comment"), tags, what a template asks you, the audience of a sermon, and what a recording says.

Run "View note as slides" to see them, and go back to the text to change them.`,
  },
  {
    id: "deck-from-notes",
    title: "One deck from several notes",
    summary: "Tick notes from anywhere in your study, and they play in the order of the ticks.",
    body: `Press "Present" in the dock and choose "Present one or more notes", or run "Create slide deck from selected notes…" in the command palette.

1. Type to find a note, and press Enter to tick it.
2. Go on with the next one. The numbers show the order.
3. Press the button below to begin.

The deck opens in a tab of its own, and reads its notes anew whenever you come back to it. It lasts as long as the window. To keep it for another day, export it.`,
  },
  {
    id: "present-topic",
    title: "Present a whole topic",
    summary: "Everything that you gathered on a subject, as one show.",
    body: `Press "Present" in the dock. Below *Or present a topic* stand all your topics; type a few letters to find one, and click it.

Or do it from the left sidebar: a right click on a topic offers "Open as slide deck".

The notes come in the order in which the sidebar lists them. Drag them there to arrange your show, and set out what you don't want to show as a note of its own, outside the topic.`,
  },
  {
    id: "export-slides",
    title: "Take slides with you",
    summary: "Save a PowerPoint file that opens on the machine at church or school.",
    body: `While slides show, press "Export to PowerPoint" above them. Or run "Export slides to PowerPoint (.pptx)" with a note open. Choose where to save the file.

It holds real text, so you can still mend a word there, or change the look. PowerPoint, Keynote, LibreOffice and others open it.

The file is a copy. When you change the note later, export it again.`,
  },
];
