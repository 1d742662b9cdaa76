/*
 * Checks that arguments of a wrong type come out as an agreed empty value, and that broken JSON
 * gives an error to run with but `null` to show.
 */
import { expect, test } from "vitest";
import {
  getArray,
  getInt,
  getStrictBool,
  getString,
  parseArgsObject,
  tryParseToolArgs,
} from "./arguments";

test("gives each argument as the type that was asked for, or as none", () => {
  const args = { text: "3", number: 2.5, flag: true, list: [1] };
  const names = ["text", "number", "flag", "list", "missing"];
  expect(names.map((name) => getString(args, name))).toEqual(["3", "", "", "", ""]);
  // 2.5 comes through whole: a caller that needs a whole number has to check or round it.
  expect(names.map((name) => getInt(args, name))).toEqual([NaN, 2.5, NaN, NaN, NaN]);
  expect(names.map((name) => getStrictBool(args, name))).toEqual([
    false,
    false,
    true,
    false,
    false,
  ]);
  expect(names.map((name) => getArray(args, name))).toEqual([
    undefined,
    undefined,
    undefined,
    [1],
    undefined,
  ]);
});

// The columns are the text sent, what `parseArgsObject` makes of it and what `tryParseToolArgs`
// makes of it. A text in the second column is part of the expected error.
test.each([
  ['{"path":"a.md"}', { path: "a.md" }, { path: "a.md" }],
  ["", {}, null], // nothing to run with is an empty object, nothing to show is nothing
  ["null", "arguments must be a JSON object", null],
  ["[]", "arguments must be a JSON object", null],
  ["5", "arguments must be a JSON object", null],
  ['{"path":"a', "JSON", null],
])("reads %s", (text, toRun, toShow) => {
  const args = parseArgsObject(text);
  if (typeof toRun === "string") {
    expect(args).toMatchObject({ error: { ok: false, result: expect.stringContaining(toRun) } });
  } else expect(args).toEqual({ ok: true, value: toRun });
  expect(tryParseToolArgs(text)).toEqual(toShow);
});
