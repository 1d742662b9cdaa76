import type { CategoryArticle } from "../articles";

export const gettingStarted: readonly CategoryArticle[] = [
  {
    id: "welcome",
    title: "Welcome to Quillmarsh",
    summary:
      "A study desk for Scripture: your notes, the Bible beside them, and the threads between.",
    body: `Quillmarsh keeps your study in an ordinary folder of plain text notes on your own disk. Nothing is locked away: any other program can read them, too.

- **Notes** — write freely, and they save themselves.
- **The Bible** — read it beside a note, search it, and quote from it.
- **Connections** — links and references turn into a graph and a map of what you have studied.
- **Presenting** — any note can become slides.

New here? Read on in this list: the next articles take you from an empty folder to a first note.`,
  },
  {
    id: "first-study",
    title: "Open or begin a study",
    summary: "A study is a folder. Open one that you have, or start with the guided sample.",
    body: `The welcome screen has a way in for everybody:

- **"Open guided starter study"** — a small study about the shepherd, made fresh in your documents folder. Change it, or delete it when you are done.
- **"Open an existing folder"** — a study that you had open before, or any folder with Markdown notes.
- **"Begin a new study"** — name its folder and press Enter twice, or choose an empty one that you have.

Quillmarsh comes back to each study with the tabs and panes that you left. To go to another one, close this one with the button at the foot of the left sidebar.`,
  },
  {
    id: "first-note",
    title: "Write your first note",
    summary: "One key makes a note; give it a name, press Enter, and write.",
    body: `Press ⌘N, or the page icon above the left sidebar. The note opens with its title ready to be typed over.

1. Type a name and press Enter.
2. Write. Half a second after the last letter the note is saved.
3. Type / at the start of a line for headings, lists, tables and more.

Mention a verse as you would on paper, such as John 3:16, and rest the pointer on it to read it. If you would rather begin with an outline, press ⌘⇧N for a template.`,
  },
  {
    id: "open-the-bible",
    title: "Open the Bible",
    summary: "The King James Version is built in, and opens at the chapter that you read last.",
    body: `Press ⌘⇧B, or the open book in the dock at the foot of the window.

To go to another chapter, choose it in the left sidebar: run "Show Bible verses" in the command palette, click a book, then a chapter.

To read beside a note, run "Open reader side-by-side". Then select a verse, and one click puts it into the note. More translations come from the resource library.`,
  },
  {
    id: "window-tour",
    title: "A walk round the window",
    summary: "What lies left, right, above and below the note that you are writing.",
    body: `- **Left sidebar** — your notes by topic, the books of the Bible, your canvases, or a search.
- **Middle** — tabs with notes, chapters, the graph and whatever else you open. Split it to see two at once.
- **Right sidebar** — properties, outline and links of the open note, or the AI assistant.
- **Dock** — at the foot of the window, one click from the graph, the atlas, presenting and the settings.
- **Help button** — in the lower right corner, always there.

⌘\\ and ⌘⇧\\ show and hide the sidebars. ⌘P finds any command by its name.`,
  },
];
