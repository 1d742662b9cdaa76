/*
 * Checks that data survives the way through JSON text and back, that packing leaves its input
 * alone, and that asides can't write outside the data.
 */
import { expect, test } from "vitest";
import { packData, unpackData } from "./plain-data";

/**
 * Both parts go through real JSON text, so a NaN that was not set aside would arrive as null. The
 * byte arrays skip it, as they travel beside the text.
 */
function sendOver(data: unknown): unknown {
  const { json, asides, bytes } = packData(data);
  return unpackData(JSON.parse(JSON.stringify(json)), JSON.parse(JSON.stringify(asides)), bytes);
}

test.each([
  ["text, numbers, lists and records", { notes: ["Ruth", 4, true, null], open: { "a.b": -0.5 } }],
  ["what is absent, apart from null", [undefined, null, undefined]],
  ["nothing at all", undefined],
  ["not-a-number and the infinities", { x: Number.NaN, y: [1, -Infinity, { z: Infinity }] }],
  ["byte arrays at any depth", { bytes: new Uint8Array([1, 2]), more: [[new Uint8Array(0)]] }],
  ["texts that name what JSON lacks", ["undefined", "NaN", "Infinity"]],
])("carries %s", (_name, data) => {
  expect(sendOver(data)).toStrictEqual(data);
});

test("leaves the sender's data as it was", () => {
  const data = { topics: [{ size: Number.NaN }], bytes: new Uint8Array(1) };
  packData(data);
  expect(data).toStrictEqual({ topics: [{ size: Number.NaN }], bytes: new Uint8Array(1) });
});

test("refuses a path that leaves the data", () => {
  // The empty record has no "constructor" of its own, so the walk stops there, before anything is
  // written.
  expect(() => unpackData({}, [[["constructor", "prototype", "x"], "NaN"]], [])).toThrow();
  expect(({} as { x?: number }).x).toBeUndefined();
});
