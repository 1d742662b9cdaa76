/*
 * Makes thousands of maps from one another, with a plain `Map` alongside as the measure, then
 * compares the kept ones with copies taken at the time.
 */
import { expect, test } from "vitest";
import { LastingMap } from "./lasting-map";

test("every map goes on saying what it said, however many were made from it", () => {
  const keys = Array.from({ length: 4000 }, (_, i) => `note ${i}`);
  const plain = new Map(keys.slice(0, 3000).map((key) => [key, { value: 0 }]));
  let map = new LastingMap(plain);
  const versions = [{ map, said: new Map(plain) }];
  for (let value = 1; value <= 7000; value++) {
    // 7919 shares no factor with 4000, so every key has its turn before one repeats.
    const key = keys[(value * 7919) % keys.length] as string;
    const news = value % 5 === 0 ? null : { value };
    if (news) plain.set(key, news);
    else plain.delete(key);
    map = map.with([[key, news]]);
    if (value % 500 === 0 || value > 6995) versions.push({ map, said: new Map(plain) });
  }

  for (const { map: earlier, said } of versions) {
    expect(new Map(earlier)).toEqual(said);
    expect(earlier.size).toBe(said.size);
    // By now `plain` says what the last map says.
    const unlike = keys.filter((key) => said.get(key) !== plain.get(key));
    expect(map.keysUnlike(earlier).toSorted()).toEqual(unlike.toSorted());
  }
});
