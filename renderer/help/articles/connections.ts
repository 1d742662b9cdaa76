import type { CategoryArticle } from "../articles";

export const connections: readonly CategoryArticle[] = [
  {
    id: "graph-view",
    title: "See your notes as a graph",
    summary: "Each note is a disc, each link a line: clusters and lonely notes show at a glance.",
    body: `Press ⌘⇧G, or "Graph View" in the dock.

- **Look** — rest the pointer on a note to see what it is tied to.
- **Move** — drag the ground, or a single note. The wheel comes closer.
- **Open** — click a note.
- **More** — a right click can pin a note in its place or hide it.

Notes wear the colour of their topic. The graph follows your writing: a link that you add shows as soon as the note is saved.`,
  },
  {
    id: "graph-controls",
    title: "Narrow the graph down",
    summary: "Show one topic, one tag, or only the neighbours of the note you are at.",
    body: `The controls are in the right sidebar while the graph is open.

- **"Scope"** — all notes, or only those near the open one.
- **"Folders"** and **"Tags"** — tick what you want to see.
- **"Hide orphans"** — leaves out notes without any link.
- **"Groups"** — gives a colour to all notes that a search finds.
- **"Forces"** — draws the notes together or apart.

At the end of the list you can fit the graph into the window, or save it as a picture. Switch to **AI** above the controls to ask the assistant about what you see.`,
  },
  {
    id: "verse-heatmap",
    title: "Where your study lives in Scripture",
    summary: "All chapters of the Bible in one grid; the ones that you cite most glow in gold.",
    body: `Press "Most-Cited Verses" in the dock, or run "Open canon heatmap".

Each cell is a chapter. The warmer it is, the more often your notes cite its verses. Rest the pointer on one to see which verses, and click it to read the chapter.

The dark parts are worth a look, too: they show what you have never written about. The map fills itself from the references in your notes, so there is nothing to keep up.`,
  },
  {
    id: "links-and-backlinks",
    title: "Follow links in both directions",
    summary: "The right sidebar shows where a note leads, and which notes lead to it.",
    body: `Show the right sidebar with ⌘⇧\\.

- **"Backlinks"** — notes and canvases that link to this one. Often the best reminder of what you already know.
- **"Outgoing links"** — where this note leads. Those under **Unresolved** have no note yet; “Create”, which shows under the pointer, makes one.

Each entry opens with a click. In the Bible, the same works for verses: a mark beside a verse shows which of your notes cite it.`,
  },
];
