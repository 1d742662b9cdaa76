/*
 * Checks the queries against one small index, built once from the texts below through readMeta and
 * takeIn, as the service does it too.
 */
import { expect, test } from "vitest";
import { hubsIn, notesByTag, orphansIn, relatedTo, tagsIn } from "./queries";
import { emptyStudy, readMeta, takeIn } from "./study-links";

/**
 * Names a note that is not among the texts: its path gets a backlink from the canvas, but no entry
 * of its own.
 */
const card = { customData: { kind: "note-card", notePath: "/s/Gone.md" } };

const TEXTS = {
  "/s/Faith.md": "[[grace]] [[Grace]] #Prayer",
  "/s/Grace.md": "[[Mercy]] #prayer #PRAYER #Hope",
  "/s/Itself.md": "[[Itself]]",
  "/s/Lonely.md": "[[Nowhere]]",
  "/s/Mercy.md": "",
  "/s/Plan.excalidraw": JSON.stringify({ elements: [card] }),
};

const { index } = takeIn(
  emptyStudy("/s"),
  Object.entries(TEXTS).map(([path, text]) => ({ path, exists: true, meta: readMeta(path, text) })),
);

test("finds the files without any link", () => {
  expect(orphansIn(index)).toEqual(["/s/Lonely.md"]);
});

test("finds the best connected files", () => {
  // Grace has one link out and two in, as Faith names it twice: 3. Itself counts its single link
  // at both ends: 2. Equal degrees go by name.
  const hubs = [
    { path: "/s/Grace.md", degree: 3 },
    { path: "/s/Faith.md", degree: 2 },
    { path: "/s/Itself.md", degree: 2 },
    { path: "/s/Gone.md", degree: 1 },
    { path: "/s/Mercy.md", degree: 1 },
    { path: "/s/Plan.excalidraw", degree: 1 },
  ];
  expect(hubsIn(index, 10)).toEqual(hubs);
  expect(hubsIn(index, 2)).toEqual(hubs.slice(0, 2));
  expect(hubsIn(index, 0)).toEqual([]);
});

test.each([
  ["/s/Faith.md", 0, []],
  ["/s/Faith.md", 1, ["/s/Grace.md"]],
  ["/s/Faith.md", 9, ["/s/Grace.md", "/s/Mercy.md"]],
  ["/s/Grace.md", 1, ["/s/Faith.md", "/s/Mercy.md"]],
  ["/s/Gone.md", 1, ["/s/Plan.excalidraw"]],
  ["/s/Itself.md", 1, []],
])("finds what is related to %s at most %i links away", (path, depth, related) => {
  expect(relatedTo(index, path, depth)).toEqual(related);
});

test("finds the notes of a tag in any letter case, each once", () => {
  expect(notesByTag(index, "#Prayer")).toEqual(["/s/Faith.md", "/s/Grace.md"]);
  expect(notesByTag(index, "hope")).toEqual(["/s/Grace.md"]);
  expect(notesByTag(index, "#")).toEqual([]);
  // Each spelling stays a tag of its own, as only notesByTag ignores case; the plain sort puts
  // capitals first.
  expect(tagsIn(index)).toEqual(["Hope", "PRAYER", "Prayer", "prayer"]);
});
