/*
 * Checks which elements of a canvas count as links, and that broken content gives an empty list
 * instead of an error. The helpers wrap bare `customData` values into a canvas text and cut each
 * link down to its target and resolved path.
 */
import { expect, test } from "vitest";
import { parseCanvasNoteCards } from "./canvas-cards";

const CANVAS = "/study/Plan.excalidraw";

const read = (text: string) =>
  parseCanvasNoteCards(CANVAS, text).map(({ target, resolvedPath }) => [target, resolvedPath]);

const readCards = (...cards: unknown[]) =>
  read(JSON.stringify({ elements: cards.map((customData) => ({ customData })) }));

test("reads note cards and verse cards as links", () => {
  const john = { book: "John", chapter: 3, verse: 16 };
  expect(
    readCards(
      { kind: "note-card", notePath: "/study/Gone.md" },
      { kind: "verse-card", ref: john },
      { kind: "verse-card", ref: { ...john, endVerse: 16 } },
      { kind: "verse-card", ref: { ...john, endVerse: 18 } },
    ),
  ).toEqual([
    ["/study/Gone.md", "/study/Gone.md"],
    ["John 3:16", null],
    ["John 3:16", null],
    ["John 3:16-18", null],
  ]);
});

test("passes over what is no card", () => {
  // The chapter is a text here, not a number, so the card below gives no link.
  const ref = { book: "John", chapter: "3", verse: 16 };
  expect(
    readCards(
      null,
      7,
      {},
      { kind: "note-card", notePath: "" },
      { kind: "note-card", notePath: 7 },
      {
        kind: "verse-card",
        ref,
      },
      { kind: "verse-card", ref: null },
      { kind: "vault-image", relPath: "a.png" },
    ),
  ).toEqual([]);
  // The first two don't parse, the others do but hold no list of usable elements.
  for (const text of ["", "{", "null", "[]", "7", '{"elements":{}}', '{"elements":[null,7]}']) {
    expect(read(text)).toEqual([]);
  }
});
