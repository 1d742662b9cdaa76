import { expect, test } from "vitest";
import { ForeignWrite } from "./saves";

test("a file has rested between two looks, unless they are so far apart that it was written twice", () => {
  const write = new ForeignWrite();
  expect(write.look("In the", 0, 0)).toBe(500);
  expect(write.look("In the", 3000, 3000)).toBe(500);
  expect(write.look("In the", 3500, 3500)).toBe(0);
});
