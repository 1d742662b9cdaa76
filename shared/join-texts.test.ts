/*
 * Each row gives a base, the two texts made from it and the text they join to, with mine before
 * theirs where both stay. The rows lead through different paths: lines joined apart, words joined
 * within one line, or both lines kept when the same words collide. The flag for that last outcome
 * is checked by itself at the end.
 */
import { expect, test } from "vitest";
import { joinTexts } from "./join-texts";

const PSALM = "The Lord is my shepherd;\nI shall not want.\n\nHe leadeth me.\n";

// The line added to "Buy eg" is handled before lines are compared: "Milk\n" is what theirs has
// beyond the base, and it goes behind "Buy eggs" after a line break.
test.each([
  [
    "lines that each side changed",
    [PSALM, PSALM.replace("The", "Behold, the"), PSALM.replace("leadeth", "gently leadeth")],
    "Behold, the Lord is my shepherd;\nI shall not want.\n\nHe gently leadeth me.\n",
  ],
  [
    "words of one line",
    ["The Lord is my shepherd", "The LORD is my shepherd", "The Lord is my good shepherd"],
    "The LORD is my good shepherd",
  ],
  [
    "a sentence that goes on, and a new line",
    ["one", "one and a half", "one\ntwo"],
    "one and a half\ntwo",
  ],
  [
    "what both added at one place",
    ["one\n", "one\nmine\n", "one\ntheirs\n"],
    "one\nmine\ntheirs\n",
  ],
  ["what both wrote into an empty note", ["", "mine", "theirs"], "mine\ntheirs"],
  ["the same addition on both sides", ["one", "one two", "one two"], "one two"],
  [
    "what one side removed, and the other added beside it",
    ["a b c", "a c", "a b new c"],
    "a new c",
  ],
  [
    "words that both changed: both lines stay",
    ["a b c\nd", "a x c\nd", "a y c\nd"],
    "a x c\na y c\nd",
  ],
  ["a line that one side removed and the other changed", ["a b\nc", "c", "a x\nc"], "a x\nc"],
  [
    "a line that is added where I go on",
    ["Buy eg", "Buy eggs", "Buy egMilk\n"],
    "Buy eggs\nMilk\n",
  ],
  [
    "words behind a blank that the other side has cut",
    ["Buy \nsoon", "Buy eggs\nsoon", "Buy\nMilk\nsoon"],
    "Buy eggs\nMilk\nsoon",
  ],
  [
    "lines between blank ones, none of them twice",
    ["a\nb\n\nc", "\nb\n\n", "\nb and more\n\n"],
    "\nb and more\n\n",
  ],
])("joins %s", (_name, [base = "", mine = "", theirs = ""], joined) => {
  expect(joinTexts(base, mine, theirs).text).toBe(joined);
});

test("says when both versions of a line stand in the text", () => {
  expect(joinTexts("a b", "a x", "a y").hasBothVersions).toBe(true);
  // Here the edits to "a" and " b" only touch, so they count as two regions and give "c x" in one
  // line.
  expect(joinTexts("a b", "a x", "c b").hasBothVersions).toBe(false);
});
