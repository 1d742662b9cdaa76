/*
 * Calls the Bible tools by name, as a model would, on two tiny Bibles written into a temporary
 * folder. Tools, files and folders are set up once before all tests, and the record of broadcasts
 * is cleared before each. Most tests compare the text for the model or the summary for the person;
 * those about opening a passage look at what was broadcast to the windows.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { callTool, makeToolContext } from "../../../test/harness/tool-context";
import { setAppFolders } from "../../frame/folders";
import { broadcast } from "../../frame/windows";
import { registerAllTools } from "./all-tools";

vi.mock("../../frame/windows", { spy: true });

/**
 * Id, abbreviation and name differ by more than case for "elb", so a test can tell by which of
 * them a translation was found.
 */
const context = makeToolContext({
  availableTranslations: [
    { id: "kjv", name: "King James Version", abbrev: "KJV", source: "bundled", ready: true },
    { id: "elb", name: "Elberfelder", abbrev: "ELB05", source: "installed", ready: true },
  ],
});

beforeAll(async () => {
  registerAllTools();
  const folder = await makeTemporaryFolder("file");
  // Chapters 2 and 3 of Luke hold 57 + 243 = 300 verses with the same word, more than the 200 that
  // a search may show.
  const hopes = (count: number) => Array.from({ length: count }, () => "Hope");
  // A verse may be a plain text or an object with a text. The empty third verse of Matthew has to
  // keep its number in a chapter.
  const texts = {
    "bible/kjv.json": {
      translation: "KJV",
      books: {
        Matthew: [["Love your enemies", { text: "Beloved enemies, love enemies" }, ""]],
        Luke: [["Do good to enemies, and love"], hopes(57), hopes(243)],
        Daniel: [["Abed-nego of Beth-el and Bath-sheba saw the Lord’s anointed"]],
        Jeremiah: [["In my father’s house is the potter’s work"]],
      },
    },
    "resources/bible/bible.elb.json": {
      translation: "Elberfelder",
      books: { Matthew: [["Liebet eure Feinde"]] },
    },
  };
  await mkdir(join(folder, "bible"));
  await mkdir(join(folder, "resources/bible"), { recursive: true });
  for (const [path, text] of Object.entries(texts)) {
    await writeFile(join(folder, path), JSON.stringify(text));
  }
  // One folder serves as all three, so both Bibles are found below it.
  setAppFolders({ userData: folder, documents: folder, resources: folder });
});

// `void` matters: Vitest takes a function returned from `beforeEach` for a cleanup and would call
// it, and `mockClear` returns the mock, which is a function.
beforeEach(() => void vi.mocked(broadcast).mockClear());

/**
 * The spaces and the short form have to lead to "Matthew" in each answer.
 */
const MATTHEW = { book: " matt ", chapter: 1, verse: 1 };

// The verse "1" is a text and so reads as NaN, and the book 7 as an empty name. Chapter 0 is a
// whole number: it passes as a reference and fails when it is looked up.
test.each([
  ["get_verse", MATTHEW, "Matthew 1:1 — Love your enemies", "Looked up Matthew 1:1"],
  [
    "get_verse",
    { ...MATTHEW, translation: " elb05 " },
    "Matthew 1:1 — Liebet eure Feinde",
    "Looked up Matthew 1:1",
  ],
  [
    "get_verse",
    { ...MATTHEW, verse: 9 },
    "No such verse: Matthew 1:9.",
    "Verse not found: Matthew 1:9",
  ],
  [
    "get_verse",
    { ...MATTHEW, verse: "1" },
    'Error: invalid reference. Got book=" matt ", chapter=1, verse=NaN.',
    "Lookup failed: invalid reference",
  ],
  [
    "get_chapter",
    MATTHEW,
    "Matthew 1\n\n1. Love your enemies\n2. Beloved enemies, love enemies\n3. ",
    "Looked up Matthew 1 (3 verses)",
  ],
  [
    "get_chapter",
    { ...MATTHEW, chapter: 0 },
    "No such chapter: Matthew 0.",
    "Chapter not found: Matthew 0",
  ],
  [
    "open_chapter",
    { book: 7, chapter: 2.5 },
    'Error: invalid reference. Got book="", chapter=2.5.',
    "Open failed: invalid reference",
  ],
  [
    "open_verse",
    { ...MATTHEW, translation: "Klingon" },
    `Translation "Klingon" isn't installed. Available: kjv (KJV), elb (ELB05). Tell the user to install it from Library, or call this tool again with one of the installed ids.`,
    "Translation not installed: Klingon",
  ],
])("%s answers %j", async (tool, args, result, summary) => {
  expect(await callTool(context, tool, args)).toMatchObject({ result, summary });
  // The table has lookups and failed openings, and neither may move the reader.
  expect(broadcast).not.toHaveBeenCalled();
});

// A blank translation counts as none and is left out of the message. "king" is found as part of a
// name and is sent as the id "kjv".
test("opens a passage, in another translation only if the model has named one", async () => {
  await callTool(context, "open_chapter", { ...MATTHEW, translation: " " });
  await callTool(context, "open_verse", { ...MATTHEW, translation: "king" });
  const place = { book: "Matthew", chapter: 1 };
  expect(vi.mocked(broadcast).mock.calls).toEqual([
    ["study:navigate", { kind: "chapter", ...place }],
    ["study:navigate", { kind: "verse", ...place, verse: 1, translation: "kjv" }],
  ]);
});

const search = (query: string, more: object = {}) =>
  callTool(context, "search_bible", { query, ...more });

// The verses are written with curly apostrophes and hyphens, the queries with straight ones,
// without hyphens or with them.
test.each(["father's house", "potter’s", "Lord's anointed", "Bathsheba", "Beth-el", "abednego"])(
  "finds %s, however the Bible writes it",
  async (query) => {
    expect((await search(query)).summary).toBe(`Bible search "${query}" — 1 hit in KJV`);
  },
);

test.each(["'love enemies'", '"love enemies"', "“love enemies”"])(
  "finds for %s what it finds without quotes",
  async (query) => {
    expect((await search(query)).result).toBe((await search("love enemies")).result);
  },
);

// The scores are 9, 2 and 2. Matthew 1:2 has "love" twice, once within "Beloved", "enemies" twice,
// and 5 for the phrase. The other two have each word once and stay in the order of the Bible.
test("finds the verses with all words, the best first", async () => {
  // Words count inside longer ones, and as a phrase 5 more.
  expect(await search(" love ENEMIES ")).toEqual({
    ok: true,
    result: [
      "Searched KJV.",
      "",
      "Matthew 1:2 — Beloved enemies, love enemies",
      "Matthew 1:1 — Love your enemies",
      "Luke 1:1 — Do good to enemies, and love",
    ].join("\n"),
    summary: 'Bible search "love ENEMIES" — 3 hits in KJV',
  });
  // The 7 is no text and is passed over, whereas an unknown name such as "Tobit" fails the whole
  // search.
  expect((await search("enemies", { books: [7, "Lk"] })).summary).toBe(
    'Bible search "enemies" — 1 hit in KJV',
  );
  expect(await search("faith", { books: ["Lk", "Mt"] })).toMatchObject({
    ok: true,
    result: 'No verses contain "faith" in Luke, Matthew (searched KJV).',
  });
  expect((await search("faith", { books: ["Lk", "Tobit"] })).result).toBe(
    'Error: unknown book "Tobit" in books filter.',
  );
  expect((await search(" ")).summary).toBe("Bible search failed: empty query");
});

// 500 is cut to the highest limit and 2.9 rounded down. Below 1, or as a text, a limit counts as
// not given.
test.each([
  [undefined, 50],
  [500, 200],
  [2.9, 2],
  [0.5, 50],
  ["10", 50],
])("shows of 300 hits, with the limit %s, the first %i", async (limit, count) => {
  const { result, summary } = await search("hope", { limit });
  // The dash stands once in each line with a verse and neither in the heading nor in the closing
  // note, so its count is that of the verses shown.
  expect(result.match(/ — /g)).toHaveLength(count);
  expect(result).toContain(
    `\n\n[…showing top ${count} of 300 hits, ranked by relevance. Pass \`limit: 200\` to`,
  );
  expect(summary).toBe(`Bible search "hope" — 300 hits in KJV (showing ${count})`);
});
