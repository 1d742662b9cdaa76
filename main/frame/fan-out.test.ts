/*
 * Runs more steps than may go at once and checks both the cap and the order of the outcomes.
 */
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { fanOut } from "./fan-out";

test("takes 16 at a time, and keeps the order", async () => {
  let running = 0;
  let mostRunning = 0;
  const items = Array.from({ length: 500 }, (_, i) => i);
  const outcomes = await fanOut(items, async (item) => {
    mostRunning = Math.max(mostRunning, ++running);
    // Uneven waits let later items finish first: item 6 waits six turns, item 7 none.
    for (let i = 0; i < item % 7; i++) await setImmediate();
    running--;
    return item * 2;
  });
  expect(outcomes).toEqual(items.map((item) => item * 2));
  expect(mostRunning).toBe(16);
});
