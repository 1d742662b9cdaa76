import type { CategoryArticle } from "../articles";

export const settings: readonly CategoryArticle[] = [
  {
    id: "settings-window",
    title: "The settings",
    summary: "One window for everything that you can adjust. Changes count at once.",
    body: `⌘, opens them, and so does the gear in the dock. The list on the left has three parts:

- **Workspace** — writing, text size, files and folders.
- **Surfaces** — appearance, the Bible, recording and the AI assistant.
- **System** — hotkeys, and the version that you have.

There is nothing to save: close the window with Esc when you are done. Only "Source mode" waits for the next start. A few switches are kept for later versions and change nothing yet, such as those under Graph View; use the controls beside the graph instead.`,
  },
  {
    id: "light-and-dark",
    title: "Light, dark, or like your system",
    summary: "Change the look of the window with one click, by day and by night.",
    body: `Press the sun or the moon in the upper right corner.

For more choice open Settings → Appearance. "Match system" follows your computer, so the window grows dark in the evening if the rest of your screen does.

The atlas and the help that you are reading stay on light paper in both. Slides follow the window: choose the light theme for a bright room, the dark one for an evening service.`,
  },
  {
    id: "keyboard-shortcuts",
    title: "Keyboard shortcuts",
    summary: "The keys worth knowing, and how to change those that don't suit you.",
    body: `- **⌘P** — run any command
- **⌘O** — jump to a note
- **⌘N** and **⌘⇧N** — a new note, blank or from a template
- **⌘E** — the next view of a note
- **⌘⇧B** and **⌘⇧G** — the Bible and the graph
- **Ctrl+M** (on a Mac, too), then **Tab** — out of the text, to the buttons around it

Ctrl+M or Esc gives Tab back to the text. Where it leads into a table, it goes from cell to cell without end: Esc leads back to the text, and Shift+Tab on from there.

To change a key, open Settings → Hotkeys, click it, and press the new one. If another command has it already, a line tells you. The menu bar and the command palette show the keys that you have.`,
  },
  {
    id: "file-locations",
    title: "Where new notes and files go",
    summary: "At the top of the study, beside the open note, or in a folder that you name.",
    body: `Open Settings → Files & Folders.

- **"Default location for new notes"** — counts for ⌘N.
- **"Default location for new attachments"** — counts for what you paste or drop into a note.

Both can be "Study root", "Same folder as current file" or "Specified folder". A folder that doesn't exist yet is made when it is needed.

"Excluded files" hides notes from the left sidebar by their names, such as drafts. They stay on the disk and can still be linked.`,
  },
  {
    id: "sync",
    title: "Use a study on several computers",
    summary: "Signing in is still to come. Until then, a study travels like any other folder.",
    body: `Sync has no screen yet, which is why the entry on the welcome screen rests. Those who run a sync service of their own find in the program's folder, in \`docs/sync.md\`, how to connect to it.

For everybody else, a study is a plain folder:

- **Carry it** — copy the folder to a USB stick and open the copy on the other computer.
- **Share it** — keep it in a folder that a cloud service copies for you.

Close the study on one computer, and let the service finish, before you open it on the other. Then no note is changed in two places at once.

Highlights, the days that you tick in reading plans and the earlier texts of notes belong to each computer and don't travel.`,
  },
  {
    id: "updates",
    title: "Updates of the program",
    summary: "This version doesn't update itself. A newer one opens your studies as they are.",
    body: `Settings → About names the version that you have. Quillmarsh doesn't look for newer ones by itself; get them from where you got this one.

Your notes are not part of the program, so an update can't touch them. Your settings, recent studies and installed resources stay as well.

Resources of the library are another matter. Run "Check for resource updates" to see whether there are newer versions of your translations and books.`,
  },
  {
    id: "whats-new",
    title: "What's new after an update",
    summary: "The first start of a newer version tells you once what has changed.",
    body: `A page with the news opens by itself, with everything that came since the version that you used last. Press "Continue" or Esc to close it; it doesn't come back until there is more to tell.

On a new computer nothing shows, as everything is new there. The guide that you are reading always describes the version that you have.

Missed something? Search this guide for a word that you remember.`,
  },
  {
    id: "send-feedback",
    title: "Tell the makers",
    summary: "Report what is broken, or say what you wish for, without leaving the window.",
    body: `So far nobody receives these letters: neither their server nor their mailbox is there yet.

Press "Send feedback" at the lower left of this guide. Choose what it is about, write a few lines, and press **Send**.

A report about something broken takes along the versions of the program and of your system. Your notes are never sent, and your e-mail address only if you add it.

If the letter can't be delivered, your mail program opens with the same text. "Copy to clipboard" keeps a copy for you.`,
  },
  {
    id: "recover-text",
    title: "Get an earlier text back",
    summary: "Spoilt a note? Its earlier versions are kept for seven days.",
    body: `First press ⌘Z in the note, as often as needed. If that doesn't go back far enough:

1. Open Settings → Files & Folders.
2. Press "Open recovery panel…" at the bottom.
3. Choose by time and size. Each row shows how the text begins.
4. Press "Restore" to put that text back, or "Save as new…" to keep both.

The text that you replace is kept as well, so nothing can go wrong. A deleted note lies in the trash of your system; its earlier texts are here, too.`,
  },
];
