/*
 * Follows the set of allowed studies as it grows from empty to two.
 */
import { expect, test } from "vitest";
import { allowStudyRoot, isPathWithinAllowedStudyRoot } from "./allowed-roots";

test("files are for the window only inside the studies that it has opened", () => {
  expect(isPathWithinAllowedStudyRoot("/Studies/Ruth/a.png")).toBe(false);
  allowStudyRoot("Studies/Ruth");
  // Resolved, "" would be the working folder, which holds the relative path asked for next.
  allowStudyRoot("");
  expect(isPathWithinAllowedStudyRoot("Studies/Ruth/a.png")).toBe(false);

  allowStudyRoot("/Studies/Ruth/");
  allowStudyRoot("/Studies/Jonah");
  // " 2/a.png" gives the neighbour "/Studies/Ruth 2", which merely begins with the same letters.
  const paths = ["", "/a.png", "/Notes/../a.png", " 2/a.png", "/../Mark/a.png", "/../Jonah/a.png"];
  expect(paths.map((path) => isPathWithinAllowedStudyRoot(`/Studies/Ruth${path}`))).toEqual([
    true,
    true,
    true,
    false,
    false,
    true,
  ]);
});
