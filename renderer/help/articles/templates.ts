import type { CategoryArticle } from "../articles";

export const templates: readonly CategoryArticle[] = [
  {
    id: "new-from-template",
    title: "Begin with a template",
    summary: "Answer a few questions, and watch a sermon or a study grow before you write a word.",
    body: `Press ⌘⇧N, or type / in a note and choose "Insert template…".

1. Choose a template on the left.
2. Fill in what it asks for, such as a title, a passage or a date. The sheet beside it shows the note as it will be.
3. Press "Create note", or ⌘Enter, and it opens.

Every section has a question to start from. Write over it. What you leave open can be filled in later, as the result is a note like any other.`,
  },
  {
    id: "built-in-templates",
    title: "The twelve templates",
    summary: "From a blank note to a small group guide: what each of them is good for.",
    body: `- **For a passage** — "Verse study", "Book overview", "Lectio Divina"
- **For a subject** — "Topical study", "Character study", "Word study"
- **For others** — "Sermon notes", "Small group guide"
- **For your own walk** — "Daily devotion", "Prayer journal"
- **For sources** — "Source / quote" keeps a citation with your answer to it.
- **For anything else** — "Blank note" has a title and today's date.

All of them fill in properties, so the graph and the search know what kind of note it is. References in them open their verses at once.`,
  },
  {
    id: "default-template",
    title: "Let every new note begin alike",
    summary: "Choose a note of your own whose text each new note begins with.",
    body: `1. Write a note with the headings and properties that you always want, and name it, say, *Note Template*.
2. Open Settings → Note Composer.
3. Type its name under "Default note template".

From then on ⌘N begins with that text. Change the template note, and the next new note follows it.

Leave the field empty to begin with a blank page. The templates of ⌘⇧N are not affected.`,
  },
];
