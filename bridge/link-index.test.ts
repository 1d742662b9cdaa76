/*
 * Feeds `followLinkIndex` with a prepared list of answers in place of a back end and compares the
 * tags of the snapshot that comes out. Each request for a portion takes the next answer, and when
 * none is left all is known.
 */
import { expect, test } from "vitest";
import type { LinkIndexPortion } from "../shared/links/records";
import { followLinkIndex } from "./link-index";

type Answer = LinkIndexPortion | "all is known" | null;

/** One of the portions of a study; the first also tells of its notes. */
function portion(place: number, tag: string, paths: string[] | null = null): LinkIndexPortion {
  // `place` counts within the paths that came last, so a portion without paths relies on an
  // earlier one: place 1 of `last` is "/b.md" from `first`.
  return { paths, files: [{ place, meta: { links: [], tags: [tag], headings: [] } }] };
}

const first = portion(0, "old", ["/a.md", "/b.md"]);
const last = portion(1, "old");

test.each<[string, Answer[], [string, string[]][] | null]>([
  ["all portions", [first, last], [["old", ["/a.md", "/b.md"]]]],
  [
    "what has changed while they crossed",
    [first, last, portion(0, "new")],
    [
      ["new", ["/a.md"]],
      ["old", ["/b.md"]],
    ],
  ],
  ["nothing of a study that was left meanwhile", [first, null, null, null], null],
  ["the next study alone", [first, null, portion(0, "new", ["/c.md"])], [["new", ["/c.md"]]]],
])("puts together %s", async (_name, answers, tags) => {
  const { getSnapshot, waiting } = follow(answers);
  let snapshot = await getSnapshot();
  // A null ends a snapshot early and leaves later answers untaken.
  while (waiting.length > 0) snapshot = await getSnapshot(); // as when it hears of the next study
  expect(snapshot?.tagMap ?? null).toEqual(tags);
});

test("what crossed beside a failed portion is there when someone asks again", async () => {
  const { getSnapshot } = follow([first, new Error("Lost"), last]);
  // The first portion was taken in before the failure and is kept, so the next call needs only
  // `last`.
  await expect(getSnapshot()).rejects.toThrow("Lost");
  expect((await getSnapshot())?.tagMap).toEqual([["old", ["/a.md", "/b.md"]]]);
});

function follow(answers: (Answer | Error)[]) {
  const waiting = [...answers];
  const { getSnapshot } = followLinkIndex({
    getPortion: async () => {
      const answer = waiting.shift();
      if (answer instanceof Error) throw answer;
      // Only `undefined` means that the list is used up; null is an answer of its own.
      return answer === undefined ? "all is known" : answer;
    },
    onChanged: () => () => {},
  });
  return { getSnapshot, waiting };
}
