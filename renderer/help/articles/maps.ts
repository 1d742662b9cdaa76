import type { CategoryArticle } from "../articles";

export const maps: readonly CategoryArticle[] = [
  {
    id: "open-atlas",
    title: "Open the atlas",
    summary: "An old map of the lands of the Bible, with the places that the story names.",
    body: `Press "Atlas" in the dock, or run "Open atlas" in the command palette.

- **Move** — drag the map.
- **Come closer** — hold ⌘ and turn the wheel, or press **+** on the map. More names appear as you do.
- **Read** — rest the pointer on a place to see what happened there.

The map needs the height, so it hides the tabs. Leave it with ⌘W, or choose something else in the dock.`,
  },
  {
    id: "map-eras",
    title: "Travel through eight eras",
    summary: "From the patriarchs to Paul: each era shows the places and peoples of its time.",
    body: `Choose an era at the top of the map:

- Patriarchs, Exodus, Conquest & Judges
- United Monarchy, Divided Kingdom, Exile & Return
- Life of Jesus, Apostolic Era

The line below it says what the era is about. Some places lie beyond the edge of the map; an arrow points to them. The atlas remembers the era that you looked at last.

Where scholars look for a place in several spots, the map shows one of them.`,
  },
  {
    id: "place-notes",
    title: "Write about a place",
    summary: "Click a place on the map, and its note opens with a first line already there.",
    body: `A click on a place makes a note about it, or opens the one that you made before. The map then marks the place, so you see where you have been.

These notes lie in the folder \`locations\` of your study, and not among the others in the left sidebar: find them on the map, or press ⌘O. Else they are notes like any other: link to them, file them under a topic, add pictures from a journey.

Write [[Bethlehem]] in another note, and it leads to the place.`,
  },
];
