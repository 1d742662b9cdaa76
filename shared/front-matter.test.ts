import { expect, test } from "vitest";
import {
  type FrontmatterData,
  type FrontmatterValue,
  parseFrontmatter,
  parseYamlBlock,
  renameProperty,
  replaceFrontmatter,
  serializeFrontmatter,
  serializeScalar,
  serializeTopic,
} from "./front-matter";

/** A note of these lines, the first ones between the fences. */
const note = (...lines: string[]) => ["---", ...lines, "---", "", "Body"].join("\n");

/** The note after one change of its properties; `undefined` removes one. */
function change(text: string, changes: Record<string, FrontmatterValue | undefined>): string {
  const { data } = parseFrontmatter(text);
  for (const [key, value] of Object.entries(changes)) {
    if (value === undefined) data.delete(key);
    else data.set(key, value);
  }
  return replaceFrontmatter(text, data);
}

test.each([
  ["a block without keys", "---\n---\nBody", 8],
  ["a block at the end of the note", "---\na: 1\n---", 12],
  ["CR LF and a blank behind the fence", "--- \r\ntitle: A\r\n---\r\nBody", 21],
  ["more hyphens", "----\na: 1\n---\n", 0],
  ["words behind the fence", "--- x\na: 1\n---\n", 0],
  ["no second fence", "---\na: 1\n", 0],
  ["a second fence only after U+2028", "---\na: 1\u2028---\n", 0],
  ["an empty line first", "\n---\na: 1\n---\n", 0],
  ["a comment and a key of two words", "---\n# Mine\ndate created: 2026\n---\n", 34],
  ["a key without a blank", "---\ntitle:A\n---\n", 16],
  ["a text between dividing lines", "---\nOne\na: 1\n---\n", 0],
  ["a text behind an empty line", "---\n\nPreacher: Paul\n\n---\n", 0],
  ["a title between dividing lines", "---\n# Ruth\n---\n", 0],
  ["a number right behind the first key's colon", "---\nyear:2024\n---\n", 18],
  ["a verse between dividing lines", "---\n3:16 For God\n---\n", 0],
  ["an address between dividing lines", "---\nhttps://a.b\n---\n", 0],
  ["bold words between dividing lines", "---\n**Text:** Romans 8\n---\n", 0],
  ["nothing", "", 0],
])("finds where the block ends: %s", (_name, text, end) => {
  expect(parseFrontmatter(text)).toMatchObject({ start: 0, end, hasBlock: end > 0 });
});

test.each([
  [["tags:", "  - a", "", "not read", "\t- b", "name: x"], 'tags=["a","b"] name="x"'],
  [["tags:", "  - a", "my books:", "  - Ruth"], 'tags=["a"]'],
  [["  - early", "tags:", "- not indented"], "tags=[]"],
  [["tags:", "  - ", "  -"], 'tags=[""]'],
  [["a: [x, 'y', 3]", "b: [x, ]", "c: [ ]"], 'a=["x","y",3] b=["x",""] c=[]'],
  [['a: ["p, q"]'], String.raw`a=["\"p","q\""]`],
  [["n: 42", "m: -3.5", "e: 1e5", "z: 007"], 'n=42 m=-3.5 e="1e5" z=7'],
  [["a: true", "b: True", "c: ~", "d: null"], 'a=true b="True" c=null d=null'],
  [["a: 'x'", String.raw`b: "x\n\u00e9"`, 'c: "'], String.raw`a="x" b="x\né" c=""`],
  [[String.raw`a: "C:\Study"`], String.raw`a="C:\\Study"`],
  [["a: 1", "b: 2", "a: 3\r"], "a=3 b=2"],
  [["__proto__: x", "constructor: y", "12: z"], '__proto__="x" constructor="y" 12="z"'],
  [["url : https://a.b/c", "two words: x", "# c: x", " d: x"], 'url="https://a.b/c"'],
])("reads %j as %s", (lines, expected) => {
  const entries = Array.from(parseYamlBlock(lines));
  expect(entries.map(([key, value]) => `${key}=${JSON.stringify(value)}`).join(" ")).toBe(expected);
});

test("writes each kind of value, and reads it back", () => {
  const data: FrontmatterData = new Map<string, FrontmatterValue>([
    ["title", ""],
    ["n", 3],
    ["ok", true],
    ["none", null],
    ["tags", []],
    ["topics", ["Grace", "Faith, Hope", "2024"]],
  ]);
  const text = serializeFrontmatter(data);
  expect(text.split("\n")).toEqual([
    ...["---", 'title: ""', "n: 3", "ok: true", "none: null", "tags: []"],
    ...["topics:", "  - Grace", '  - "Faith, Hope"', '  - "2024"', "---"],
  ]);
  expect(parseFrontmatter(text).data).toEqual(data);
});

test.each<[FrontmatterValue, string]>([
  ["yes", "yes"],
  ["1e5", "1e5"],
  ["-x", "-x"],
  ["true", '"true"'],
  ["12", '"12"'],
  ["1.5", '"1.5"'],
  [" x", '" x"'],
  ["a,b", '"a,b"'],
  ["#tag", '"#tag"'],
  ['say "\\"', '"say \\"\\\\\\""'],
  ["one\n---\ntwo", '"one\\n---\\ntwo"'],
  ["one\rtwo", '"one\\rtwo"'],
  [1.5e21, "1500000000000000000000"],
  [-1.5e-7, "-0.00000015"],
])("writes %j as %s", (value, text) => {
  expect(serializeScalar(value)).toBe(text);
  expect(parseYamlBlock([`key: ${text}`]).get("key")).toBe(value);
});

test.each([
  ["Grace", "topics: [Grace]"],
  ["Don't fear", "topics: [Don't fear]"],
  ["Faith, Hope", 'topics:\n  - "Faith, Hope"'],
  ["2024", 'topics:\n  - "2024"'],
  ["true", 'topics:\n  - "true"'],
])("writes the topic %s so that it is read as one", (name, text) => {
  expect(serializeTopic(name)).toBe(text);
  expect(parseYamlBlock(text.split("\n")).get("topics")).toEqual([name]);
});

test.each([
  ["Body", { a: 1 }, "---\na: 1\n---\n\nBody"],
  ["\nBody", { a: 1 }, "---\na: 1\n---\n\nBody"],
  ["", { a: 1 }, "---\na: 1\n---\n"],
  ["Body", {}, "Body"],
  ["---\na: 1\n---\n\nBody", { a: 2 }, "---\na: 2\n---\n\nBody"],
  ["---\na: 1\n---\nBody", { a: 2 }, "---\na: 2\n---\nBody"],
  ["---\na: 1\n---\n\nBody", { a: undefined }, "Body"],
  ["---\na: 1\n\n---\nBody", { a: undefined }, "Body"],
  ["---\na: 1\n\nb: 2\n---\nBody", { a: undefined }, "---\nb: 2\n\n---\nBody"],
  ["---\nOne\n---\nTwo", { a: 1 }, "---\na: 1\n---\n\n---\nOne\n---\nTwo"],
])("turns %j with %j into %j", (text, changes, expected) => {
  expect(change(text, changes)).toBe(expected);
});

// What another program may have written. The change is always to "title".
test.each([
  ["a nested map", ["map:", "  a: 1", "", "  b: 2"]],
  ["a block text", ["text: |", "  one", "", "  # two"]],
  ["a folded text", ["text: >-", "  one"]],
  ["items without indentation", ["tags:", "- a", "- b"]],
  ["an inline list over several lines", ["tags: [", "  a,", "  b", "]"]],
  ["an inline list with a quoted comma", ['tags: ["Faith, Hope", Love]']],
  ["lists in a list", ["pairs: [[a, b], [c]]"]],
  ["lists in a list, an item a line", ["pairs:", "  - - a", "    - b", "  - - c"]],
  ["an inline map", ["place: { lat: 1, lon: 2 }"]],
  ["a comment behind a value", ["status: draft # for now"]],
  ["a quote within quotes", ["title2: 'it''s'"]],
  ["numbers that would lose digits", ["verse: 3.10", "id: 12345678901234567890", "all: [1.0, 2]"]],
  ["no value", ["status:"]],
  ["comments in a list", ["tags:", "  - a", "  # - b", "# - c", "  - d"]],
  ["a key of two words below a list", ["tags:", "  - a", "my books:", "  - Ruth"]],
  ["a key that stands there twice", ["a: 1", "b: 2", "a: 3"]],
  ["comments and blank lines", ["# About", "a: 1", "", "# b comes next", "b: 2", "", "# End"]],
])("keeps what it can't read when another property changes: %s", (_name, lines) => {
  expect(change(note("title: old", ...lines), { title: "new" })).toBe(note("title: new", ...lines));
  expect(change(note(...lines, "title: old"), { title: undefined })).toBe(note(...lines));
});

test("writes what it has read whole in its own form", () => {
  const text = note("n: 007", "tags: [a, 'b']", "title : What's new");
  expect(change(text, { ok: true })).toBe(
    note("n: 7", "tags:", "  - a", "  - b", 'title: "What\'s new"', "ok: true"),
  );
});

test.each([
  ["changed", { map: "x" }, ["map: x", "  a: 1", "# free", "  b: 2", "z: 1"]],
  ["changed to a list", { map: ["x"] }, ["map:", "  - x", "  a: 1", "# free", "  b: 2", "z: 1"]],
  ["removed", { map: undefined }, ["# free", "z: 1"]],
])("keeps a key's skipped lines with it: %s", (_name, changes, lines) => {
  const text = note("map:", "  a: 1", "# free", "  b: 2", "z: 1");
  expect(change(text, changes)).toBe(note(...lines));
});

test("the fences stay while a comment is left between them", () => {
  expect(change(note("# Mine", "a: 1"), { a: undefined })).toBe(note("# Mine"));
});

test("properties are written in the order given", () => {
  const text = note("# Head", "a: 1", "# after a", "b: 2");
  const data: FrontmatterData = new Map([
    ["new", 3],
    ["b", 2],
    ["a", 1],
  ]);
  expect(replaceFrontmatter(text, data)).toBe(
    note("# Head", "new: 3", "b: 2", "a: 1", "# after a"),
  );
});

test("a renamed property keeps its place, its value and its lines", () => {
  const text = note("a: 1", "map:", "  a: 1.0", "# free", "b: 2").replaceAll("\n", "\r\n");
  const renamed = text.replace("map:", "place:");
  expect(renameProperty(text, "map", "place")).toBe(renamed);
  expect(renameProperty(text, "map", "b")).toBe(text);
  expect(renameProperty("map: x", "map", "place")).toBe("map: x");
  expect(change(renamed, { a: 2 })).toContain("place:\n  a: 1.0\n# free\nb: 2");
});

test("tells which lines of a key it skips", () => {
  const map = "map:\n  a: 1\n  # why\n# free";
  const text = "text: |\n  # One\n\n  two\n";
  const { skippedLines } = parseFrontmatter(note(map, text, "b: 2\n  # aside"));
  expect(Array.from(skippedLines)).toEqual([
    ["map", ["  a: 1", "  # why"]],
    ["text", ["  # One", "", "  two"]],
  ]);
});

// "k" stands for a key and "w" for a word of its own.
const LINES = `k:
k: w
k: [w, w]
k: "w"
k: ['w, w', w]
k: [[w], w
k: |
k: w # w
k: 1.0
k: \u2028w
  k: w
  - w
\t- w, w
  -
- w
# w
  # w
w\r
]

--- w
k k:
k k: w`.split("\n");

test("no text fails or loses a word when another property changes", () => {
  const random = seededRandom(7);
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(items.length * random())] as Item;
  const wordsOf = (text: string) => text.match(/w\d+\./g)?.sort();
  for (let round = 0; round < 3000; round++) {
    let words = 0;
    const lines = Array.from({ length: 1 + 8 * random() }, () =>
      pick(LINES)
        .replace("k", pick(["a", "b", "c"]))
        .replace(/w/g, () => `w${words++}.`),
    );
    const text = note("first: 1", ...lines);
    const { data } = parseFrontmatter(text);
    data.set("title", ["new, list", "x"]);
    const changed = replaceFrontmatter(text, data);
    expect(parseFrontmatter(changed).data, text).toEqual(data);
    expect(wordsOf(changed), text).toEqual(wordsOf(text));

    data.delete(pick(["first", "a", "b", "c"]));
    expect(parseFrontmatter(replaceFrontmatter(changed, data)).data, text).toEqual(data);
  }
});

function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
}
