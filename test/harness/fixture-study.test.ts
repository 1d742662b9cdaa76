/*
 * Checks a fresh copy of the fixture study: the absolute path in its canvas must lead into the
 * copy, and the notes must keep their line ends, CRLF in one and LF in the other.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { copyFixtureStudy } from "./fixture-study";

test("a canvas of the copy leads to a note of the copy", async () => {
  const study = await copyFixtureStudy();
  const canvas = JSON.parse(
    await readFile(join(study, "Studies/Ruth/Family of David.excalidraw"), "utf8"),
  );
  // Elements without custom data add an empty list, so they drop out.
  const cards = canvas.elements.flatMap(
    (element: { customData?: object }) => element.customData ?? [],
  );
  expect(cards).toEqual([
    { kind: "note-card", notePath: join(study, "Studies/Ruth/Outline.md") },
    { kind: "verse-card", ref: { book: "Ruth", chapter: 4, verse: 17 } },
  ]);
  // Rejects, and so fails the test, if no note lies at that path.
  await stat(cards[0].notePath);
});

test("git has kept the line ends", async () => {
  const study = await copyFixtureStudy();
  expect(await readFile(join(study, "Studies/Jonah/Outline.md"), "utf8")).toMatch(/^---\r\n/);
  expect(await readFile(join(study, "Studies/Ruth/Outline.md"), "utf8")).not.toContain("\r");
});
