/*
 * Holds each pair to its sign, in both directions.
 */
import { expect, test } from "vitest";
import { compareVersion } from "./versions";

test.each([
  ["1.10.0", ">", "1.9.7"],
  ["1.9", "=", "1.9.0"],
  ["1..2", "=", "1.0.2"],
  [" 1.2", "=", "1.2"],
  ["2.0.0", ">", "1.99.99"],
  ["1.0.0-beta", ">", "1.0.0"],
  ["Before", ">", "9.0.0"],
  ["1.a", "<", "1.b"],
])("%s %s %s", (a, sign, b) => {
  const expected = ["<", "=", ">"].indexOf(sign) - 1;
  expect(Math.sign(compareVersion(a, b))).toBe(expected);
  // For "=" a plain minus would give -0, which `toBe` tells apart from 0.
  expect(Math.sign(compareVersion(b, a))).toBe(0 - expected);
});
