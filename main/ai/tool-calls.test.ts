/*
 * Checks how calls are parted into waves, with one letter for each call and a space between waves.
 */
import { expect, test } from "vitest";
import { planExecutionWaves } from "./tool-calls";

// Reading calls are written small, all others large.
test.each([
  ["", ""],
  ["a", "a"],
  ["abc", "abc"],
  ["ABC", "A B C"],
  ["aBcd", "a B cd"],
  ["abCDef", "ab C D ef"],
])("parts %s into the waves %s", (calls, waves) => {
  const groupOf = (call: string) => (call === call.toLowerCase() ? "read" : "sequential");
  // An empty text splits into one empty piece; the filter drops it, as no calls make no waves.
  expect(planExecutionWaves(Array.from(calls), groupOf).map((wave) => wave.join(""))).toEqual(
    waves.split(" ").filter((wave) => wave !== ""),
  );
});
