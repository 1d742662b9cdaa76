import type { CategoryArticle } from "../articles";

export const library: readonly CategoryArticle[] = [
  {
    id: "browse-library",
    title: "Add Bibles and other resources",
    summary: "The resource library offers translations, lexicons and books to install.",
    body: `Press ⌘⇧L, or run "Browse resource library…". Type to search, or choose a kind, and press **Install** beside what you want.

- **Translations** — can be chosen above each chapter at once.
- **Lexicons** — explain the Hebrew and Greek behind marked words.
- **Books and notes** — come into your study.

There is no server for the library yet, and it says so in place of a list. Whoever runs one can name it; the program's README tells how. Everything that is installed works without a network.`,
  },
  {
    id: "note-packs",
    title: "Books that come as notes",
    summary: "Some packs bring notes into your study, to read, link and write in like your own.",
    body: `The library names the folder that a pack installs into, mostly below \`Library\`. None of your files is written over.

You find these notes in the left sidebar, below your topics. They have a search field of their own, which also draws what it finds as a graph, and chips to look through some books only.

- **Read** — press ⌘E for a page set like a book.
- **Link** — write the name of a chapter in double square brackets.
- **Write** — add remarks as you would with a pencil. They are your files now.`,
  },
  {
    id: "manage-resources",
    title: "Update and remove resources",
    summary: "See what is installed, get newer versions, and make room again.",
    body: `Run "Show installed resources" for a list of what you have, with versions and sizes.

- **Update** — run "Check for resource updates". Where there is a newer version, the button beside the pack says so.
- **Remove** — press "Remove", then "Confirm?".

When you remove a pack of notes, those in which you have written go to the trash of your system, so no remark of yours is lost. The built-in Bible always stays.`,
  },
];
