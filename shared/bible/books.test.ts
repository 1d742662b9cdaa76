import { expect, test } from "vitest";
import { BOOKS } from "./books";

test("the table holds the canon, and no name stands for two books", () => {
  const chaptersOf = (testament: string) =>
    BOOKS.filter((book) => book.testament === testament).map(({ chapters }) => chapters);
  const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
  expect([chaptersOf("OT").length, sum(chaptersOf("OT"))]).toEqual([39, 929]);
  expect([chaptersOf("NT").length, sum(chaptersOf("NT"))]).toEqual([27, 260]);
  expect(BOOKS.map(({ order }) => order)).toEqual(BOOKS.map((_, i) => i + 1));

  const names = BOOKS.flatMap(({ name, abbreviations }) => [name, ...abbreviations]);
  expect(new Set(names.map((name) => name.toLowerCase())).size).toBe(names.length);
});
