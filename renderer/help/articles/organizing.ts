import type { CategoryArticle } from "../articles";

export const organizing: readonly CategoryArticle[] = [
  {
    id: "folders-and-topics",
    title: "Folders and topics",
    summary:
      "A topic is a folder with a page of its own. Make one for each idea that you return to.",
    body: `Press the folder icon above the left sidebar, and give the topic a name. You find it in the list below your loose notes, and on the disk inside the folder \`Topics\`.

- **Add a note** — a right click on the topic offers "New note in topic".
- **Let a note belong to several** — name them under *topics* in its properties.
- **Rename** — "Rename topic…" also changes the name in the properties of all its notes, its overview, the notes that are named for it, and the links to these.

Notes that belong to no topic are fine, too: they stay in view above the topics.`,
  },
  {
    id: "topic-overview",
    title: "The page of a topic",
    summary: "See all notes of a topic and every verse that they cite, on one page.",
    body: `Click the lines icon beside a topic, or choose "Open overview" in its right-click menu.

- **Scripture referenced** — each passage that the notes cite; a click opens it.
- **The notes** — with their first lines, so you know which one you want.
- **"New note in topic"** and **"Find a verse"** — to go on from here.

A note with the same name as the topic stands on top as its overview: a good place for your conclusions.`,
  },
  {
    id: "capture-verse",
    title: "File a verse under a topic",
    summary: "Write a thought on a verse while you read, and it lands in the right topic.",
    body: `1. In the Bible, click a verse. Hold ⇧ and click another one to take all between them.
2. Press N, or "Write a thought" in the bar that appears.
3. Choose a topic, or type the name of a new one, and press Enter.

A new note opens with the verse quoted and its name selected. Click below the verse, and write. It belongs to the topic from the start, so its page lists the verse at once.`,
  },
  {
    id: "quick-switcher",
    title: "Jump to any note",
    summary: "⌘O and a few letters of its name: quicker than any list.",
    body: `Press ⌘O and type part of the name: *sheph* finds *The good shepherd*. Arrow keys choose, Enter opens the note, and you can go on writing at once.

The note gets a tab, so the one that you come from is still there.

Looking for words *inside* notes? Use the search panel. And for an old thought that you had forgotten, run "Open random note".`,
  },
  {
    id: "reorder-notes",
    title: "Put notes in your own order",
    summary: "Drag notes and topics in the left sidebar to where you want them.",
    body: `Press a note in the left sidebar, drag it up or down, and let go where the line shows. Topics move the same way, with all their notes.

The order belongs to the study: it is there again tomorrow, and presenting a topic follows it.

Dragging changes the order alone. To show a note under another topic, too, name that under *topics* in its properties.`,
  },
  {
    id: "reconcile-topics",
    title: "Tidy up topics",
    summary:
      "When folders were renamed outside Quillmarsh, one command brings their notes in line.",
    body: `Notes name their topics in their properties, and topics are folders. If you rename such a folder in your file manager, the two may no longer say the same.

Press ⌘P and run "Reconcile topics (fix filename + frontmatter drift)". In the notes inside a topic's folder, the folder's name takes the place of topics that are no more. A message tells what was changed, or that all was well.

Notes that lie elsewhere keep the old name in their properties, until you change it there.

You don't need this when you rename topics in Quillmarsh itself. "Rename topic…" in the right-click menu takes care of all notes.`,
  },
  {
    id: "outline",
    title: "Find your way in a long note",
    summary: "The outline lists all headings of the open note, and a click goes there.",
    body: `Show the right sidebar with ⌘⇧\\ and look for **Outline**. It follows the note as you write.

It works in every view: in the text it scrolls to the heading, in a mind map it moves to the branch, and in slides it shows the slide that begins there.

No headings yet? Begin a line with ## and a blank. Three or four headings are often enough to see whether an outline holds together.`,
  },
];
