/*
 * Checks when another program's write counts as over, and that joining last words repeats nothing.
 */
import { expect, test } from "vitest";
import { ForeignWrite, joinLastWords } from "./saves";

test("a file has rested between two looks, unless they are so far apart that it was written twice", () => {
  const write = new ForeignWrite();
  expect(write.look("In the", 0, 0)).toBe(500);
  // The text is the same, but 3000 ms without a look exceeds 1500, so the rest starts again from
  // 0.
  expect(write.look("In the", 3000, 3000)).toBe(500);
  expect(write.look("In the", 3500, 3500)).toBe(0);
});

test.each([
  ["got there", "Ruth\none two"],
  ["never got there", "Ruth\none"],
])(
  "words sent before stand in a file once that another program has changed, if they %s",
  (_name, found) => {
    expect(joinLastWords(found, "one two three", ["one", "one two"])).toBe("Ruth\none two three");
  },
);
