import { expect, test } from "vitest";
import { LastingMap } from "./lasting-map";

test("every map goes on saying what it said, however many were made from it", () => {
  const keys = Array.from({ length: 400 }, (_, i) => `note ${i}`);
  const plain = new Map(keys.slice(0, 300).map((key) => [key, { value: 0 }]));
  let map = new LastingMap(plain);
  const versions = [{ map, said: new Map(plain) }];
  for (let value = 1; value <= 1000; value++) {
    const key = keys[(value * 7919) % keys.length] as string;
    const news = value % 5 === 0 ? null : { value };
    if (news) plain.set(key, news);
    else plain.delete(key);
    map = map.with([[key, news]]);
    versions.push({ map, said: new Map(plain) });
  }

  for (const { map, said } of versions.filter((_, i) => i % 10 === 0)) {
    expect(new Map(map)).toEqual(said);
    expect(map.size).toBe(said.size);
  }
  for (const { map: earlier, said } of [versions[0], versions[995]].flatMap((one) => one ?? [])) {
    const unlike = keys.filter((key) => said.get(key) !== plain.get(key));
    expect(map.keysUnlike(earlier).toSorted()).toEqual(unlike.toSorted());
  }
});
