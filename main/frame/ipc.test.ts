/*
 * Checks the request side of the bridge: the type tests, the words for wrong values, and the way
 * from a registered handler to its answer. Handlers and the ready signal live in the module and
 * are shared by the tests here, so names can't be registered twice and the order of the tests
 * matters.
 */
import { expect, test } from "vitest";
import type { ArgumentType } from "../../shared/bridge-types";
import { allHandlersReady, answerRequest, createIpcHandler, describe, matches } from "./ipc";

const sender = { send() {} };

// "date" is no type word of the contract. It stands for an unknown one, which must refuse
// everything, hence the casts below.
test.each<[ArgumentType | "date", accepted: unknown[], refused: unknown[]]>([
  ["string", ["Ruth", ""], [1, null, undefined]],
  ["non-empty-string", ["Ruth", " "], ["", 1, null]],
  ["number", [0, Number.NaN, Number.NEGATIVE_INFINITY], ["1", null, undefined]],
  ["boolean", [true, false], [0, "true", null]],
  ["object", [{}, new Uint8Array(1)], [[], null, "{}", undefined]],
  ["array", [[]], [{}, new Uint8Array(1), null]],
  ["uint8array", [new Uint8Array(1)], [[1], {}, null]],
  ["date", [], [new Date(), "", undefined]],
])("%s accepts what it names", (type, accepted, refused) => {
  expect(accepted.filter((arg) => !matches(arg, type as ArgumentType))).toEqual([]);
  expect(refused.filter((arg) => matches(arg, type as ArgumentType))).toEqual([]);
});

test.each([
  [null, "null"],
  [[], "array"],
  [new Uint8Array(1), "Uint8Array"],
  ["", "string"],
  [Number.NaN, "number"],
  [false, "boolean"],
  [{}, "object"],
  [undefined, "undefined"],
])("describes %s as %s", (value, kind) => {
  expect(describe(value)).toBe(kind);
});

test("tests the arguments that the contract names, in order, and passes on all others", async () => {
  createIpcHandler("study:create-note-seeded", (_sender, ...args) => JSON.stringify(args));
  createIpcHandler("study:create-topic", (_sender, _studyRoot, name) => `${name}`);
  // Asked before the handlers are ready, this request waits instead of failing. Its missing name
  // isn't tested and reaches the handler as undefined.
  const early = answerRequest(sender, "study:create-topic", ["/study"]);
  // The signal can't be taken back. The last test needs it as well, since `answerRequest` waits
  // for it before it looks for a handler.
  allHandlersReady();
  expect(await early).toBe("undefined");

  // Arguments are counted from zero without the sender, and the first mismatch ends the check: the
  // 5 is wrong too, but only the empty name is reported. In the last call the fourth argument has
  // no type word and passes untested.
  const create = (...args: unknown[]) => answerRequest(sender, "study:create-note-seeded", args);
  await expect(create("/study", "", 5)).rejects.toThrow(
    "[study:create-note-seeded] arg 1 must be non-empty-string (got string)",
  );
  await expect(create("/study", null)).rejects.toThrow("arg 1 must be non-empty-string (got null)");
  await expect(create("/study", "Ruth")).rejects.toThrow("arg 2 must be string (got undefined)");
  expect(await create("/study", "Ruth", "", 1)).toBe('["/study","Ruth","",1]');
});

test("says so when nothing answers a request, and when two would", async () => {
  await expect(answerRequest(sender, "updater:restart", [])).rejects.toThrow(
    `nothing answers "updater:restart"`,
  );
  createIpcHandler("app:get-changelog", () => "");
  expect(() => createIpcHandler("app:get-changelog", () => "")).toThrow("has a handler already");
});
