/*
 * Checks that `padStrongId` gives Strong's numbers a capital letter and at least four digits.
 */
import { expect, test } from "vitest";
import { padStrongId } from "./lexicon";

test.each([
  ["h430", "H0430"],
  ["G25", "G0025"],
  ["H00430", "H0430"],
  ["H0", "H0000"],
  ["G12345", "G12345"],
  ["H1254a", "H1254a"],
  ["430", "430"],
])("%s is the number %s", (given, number) => {
  expect(padStrongId(given)).toBe(number);
});
