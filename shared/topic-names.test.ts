/*
 * Checks the two ways in which names follow a topic: a rename that moves paths, tried with slashes
 * and with backslashes, and the repair of a note's name by the folder it lies in.
 */
import { expect, test } from "vitest";
import { pathAfterTopicRename, reconciledNoteName } from "./topic-names";

test.each([
  ["Grace/Grace — Psalm 23.md", "Mercy/Mercy — Psalm 23.md"],
  ["Grace/Notes/Grace — a — b.md", "Mercy/Notes/Mercy — a — b.md"],
  ["Grace/Grace.md", "Mercy/Mercy.md"],
  ["Grace/Notes/Grace.md", "Mercy/Notes/Grace.md"],
  ["Grace/grace — Psalm 23.md", "Mercy/grace — Psalm 23.md"],
  ["Grace/Grace — map.excalidraw", "Mercy/Grace — map.excalidraw"],
  ["Grace", "Mercy"],
  ["Graceful/Grace — Psalm 23.md", "Graceful/Grace — Psalm 23.md"],
])("a topic's rename brings %s to %s", (path, newPath) => {
  const rename = (root: string, path: string) =>
    pathAfterTopicRename(root + path, `${root}Grace`, `${root}Mercy`);
  expect(rename("/Study/Topics/", path)).toBe(`/Study/Topics/${newPath}`);
  const onWindows = (path: string) => path.replaceAll("/", "\\");
  expect(rename("C:\\Topics\\", onWindows(path))).toBe(`C:\\Topics\\${onWindows(newPath)}`);
});

test.each([
  ["Faith — Romans 5.md", "Hope", "Hope — Romans 5.md"],
  ["hope — a — b.md", "Hope", "Hope — a — b.md"],
  ["Psalms — 23.md", "Hope", "Psalms — 23.md"],
  ["Romans 5.md", "Hope", "Romans 5.md"],
  ["Faith — Works — James 2.md", "Faith — Works", "Faith — Works — James 2.md"],
])("%s in the folder %s should be %s", (name, topic, reconciled) => {
  // Held in lower case, so the callback finds "hope" and "Hope" alike. In the last row "Faith"
  // alone is known too: without the early return for the folder's own topic, the name would grow
  // to "Faith — Works — Works — James 2.md".
  const topics = ["faith", "hope", "faith — works"];
  expect(reconciledNoteName(name, topic, (name) => topics.includes(name.toLowerCase()))).toBe(
    reconciled,
  );
});
