/*
 * Runs the registered note tools on real files in a temporary study and compares what they leave
 * behind: the answer to the model, the text on disk and the events sent to the window. One context
 * serves all tests, and `beforeEach` points it at a fresh folder. Tables cover changes of a single
 * text, hints and refusals; the later tests cover timing, renaming, the trash, paths out of the
 * study and packs of notes. `beforeWriting` lets a test step in between an edit's reading and its
 * writing.
 */
import { mkdir, readdir, readFile, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { callTool, makeToolContext } from "../../../test/harness/tool-context";
import { setAppFolders } from "../../frame/folders";
import { broadcast } from "../../frame/windows";
import { createFakeDesktop } from "../../host/fake";
import { setDesktop } from "../../host/types";
import { getSnapshotImpl, listForFileImpl } from "../../recovery/browsing";
import { renameFile, writeFile as saveNote } from "../../study/note-files";
import { registerAllTools } from "./all-tools";
import { editHookRegistry } from "./edit-hooks";
import { previewTool } from "./runner";

// With `spy` the real functions still run and their calls are recorded, which `events` depends on.
vi.mock("../../frame/windows", { spy: true });

/**
 * The study root changes with each test, so the helpers below read it at the time of the call and
 * don't keep a copy.
 */
const context = makeToolContext();

/** What happens once, when an edit is about to be written. */
let beforeWriting: (() => Promise<void>) | null = null;

beforeAll(() => {
  registerAllTools();
  editHookRegistry.register("preWrite", async () => {
    // Taken and cleared before it runs, so it happens once. An edit that begins anew passes this
    // hook again; were the callback still set, it would interfere with the second attempt too.
    const happen = beforeWriting;
    beforeWriting = null;
    await happen?.();
    return undefined;
  });
});

beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  setDesktop(createFakeDesktop());
  context.studyRoot = join(folder, "Study");
  // "Topics" is there in every test, which is why the listings of the study below include it.
  await mkdir(join(context.studyRoot, "Topics"), { recursive: true });
  // Calls recorded in an earlier test would otherwise turn up in this one's `events`.
  vi.mocked(broadcast).mockClear();
});

afterEach(() => vi.restoreAllMocks());

const pathOf = (path: string) => join(context.studyRoot, path);
const read = (path: string) => readFile(pathOf(path), "utf8");
const write = (path: string, text: string) => writeFile(pathOf(path), text);
const call = (tool: string, args: object) => callTool(context, tool, args);
/**
 * Each call becomes a pair of name and payload: `broadcast("study:file-moved", a, b)` reads as
 * ["file-moved", [a, b]].
 */
const events = () =>
  vi
    .mocked(broadcast)
    .mock.calls.map(([name, ...payload]) => [name.replace("study:", ""), payload]);

type Args = Record<string, unknown>;
/** What a tool makes of a note; a text without change is followed by what the window is told of it. */
type TextCase = [
  what: string,
  before: string,
  tool: string,
  args: Args,
  after: string,
  told: string,
];

/**
 * These helpers return the tool and its arguments as a tuple, so that spreading one fills the
 * third and fourth places of a `TextCase`. The path is added later, by the table's test or by
 * `withPath`.
 */
const edit = (old_string: string, new_string: string): [string, Args] => [
  "edit_note",
  { old_string, new_string },
];
const insert = (position: string, anchor: string, content: string): [string, Args] => [
  "insert_at_anchor",
  { position, anchor, content },
];
const move = (block: string, position: string, destination_anchor: string): [string, Args] => [
  "move_block",
  { block, position, destination_anchor },
];
/**
 * `more` carries the options that few cases need, such as `regex`, `flags` and `case_sensitive`.
 */
const replace = (find: string, text: string, more: Args = {}): [string, Args] => [
  "find_and_replace",
  { find, replace: text, ...more },
];
const append = (body: string): [string, Args] => ["append_to_note", { body }];

/**
 * Completes such a pair for a direct `call`, outside the table.
 */
const withPath = ([tool, args]: [string, Args]): [string, Args] => [
  tool,
  { path: "N.md", ...args },
];

/**
 * "Barley" and each heading occur once, as edits and anchors must match a single place.
 */
const RUTH = "# Ruth\n\n## Field\nBarley\n\n## Gate\nTen elders\n";

// Some results need a second look. Searching goes on behind a match, so "aa" is found once in
// "aaa" and the edit gives "ba". The count of inserted characters is that of the content given:
// "1\n2" counts 3, though its line break is written as CR LF and another is added. A move looks
// for its anchor after the block is gone: "Bo<x>az " without "<x>" is "Boaz ", where "Boaz" is
// found. In the formula case "$&" stays plain text, because without `regex` the replacement has no
// patterns.
test.each<TextCase>([
  ["an edit", RUTH, ...edit("Barley", "Wheat"), RUTH.replace("Barley", "Wheat"), "Edited N.md"],
  ["an edit that deletes", "a b c", ...edit(" b", ""), "a c", "Edited N.md"],
  ["an edit of what overlaps itself", "aaa", ...edit("aa", "b"), "ba", "Edited N.md"],
  ["no edit in two places", "a a", ...edit("a", "b"), "a a", "Edit failed: ambiguous match"],
  ["no edit elsewhere", "a", ...edit("b", ""), "a", "Edit failed: text not found"],
  ["no edit of nothing", "a", ...edit("", "b"), "a", "Edit failed: empty old_string"],
  [
    "an insertion below a heading",
    RUTH,
    ...insert("after", "## Field", "A summary"),
    RUTH.replace("## Field", "## Field\nA summary"),
    "Inserted 9 chars in N.md",
  ],
  [
    "an edit of two lines that end with CR LF, though the model sees plain ones",
    "a\r\nb\r\nc",
    ...edit("a\nb", "b\na"),
    "b\r\na\r\nc",
    "Edited N.md",
  ],
  [
    "an insertion below two such lines",
    "a\r\nb\r\nc",
    ...insert("after", "a\nb", "1\n2"),
    "a\r\nb\r\n1\r\n2\r\nc",
    "Inserted 3 chars in N.md",
  ],
  [
    "a move of two such lines",
    "a\r\nb\r\nc\r\n",
    ...move("a\nb\n", "after", "c\n"),
    "c\r\na\r\nb\r\n",
    "Moved block in N.md",
  ],
  [
    "an addition below such lines",
    "a\r\nb\r\n",
    ...append("c\nd"),
    "a\r\nb\r\n\r\nc\r\nd",
    "Appended to N.md",
  ],
  [
    "an insertion above a line",
    "a\nb",
    ...insert("before", "b", "new"),
    "a\nnew\nb",
    "Inserted 3 chars in N.md",
  ],
  [
    "an insertion behind a line's end, which runs into the next",
    "a\nb",
    ...insert("after", "a\n", "new"),
    "a\nnewb",
    "Inserted 3 chars in N.md",
  ],
  ["no insertion anywhere", "a", ...insert("at", "a", "b"), "a", "Insert failed: invalid position"],
  [
    "no insertion at a lost anchor",
    "a",
    ...insert("after", "b", "c"),
    "a",
    "Insert failed: anchor not found",
  ],
  [
    "a move to another heading",
    RUTH,
    ...move("Barley\n", "after", "## Gate"),
    "# Ruth\n\n## Field\n\n## Gate\nBarley\n\nTen elders\n",
    "Moved block in N.md",
  ],
  [
    "a move to where its removal has joined the anchor",
    "Bo<x>az ",
    ...move("<x>", "before", "Boaz"),
    "<x>\nBoaz ",
    "Moved block in N.md",
  ],
  [
    "no move into itself",
    "ab b",
    ...move("ab", "after", "b"),
    "ab b",
    "Move failed: anchor inside block",
  ],
  [
    "no move to two places",
    "a b b",
    ...move("a", "after", "b"),
    "a b b",
    "Move failed: ambiguous anchor",
  ],
  ["more at the end", "a\n\n\n", ...append("b"), "a\n\nb", "Appended to N.md"],
  ["the first text of a blank note", " \n", ...append("b"), "b", "Appended to N.md"],
  ["an emptied note", RUTH, "clear_note", {}, "", "Cleared N.md"],
  ["a formula", "x a a", ...replace("a", "$&$$"), "x $&$$ $&$$", "Replaced 2 in N.md"],
  [
    "text in any letter case",
    "a.c A.C abc",
    ...replace("A.c", "-", { case_sensitive: false }),
    "- - abc",
    "Replaced 2 in N.md",
  ],
  [
    "parts of a pattern",
    "1. One\n2. Two",
    ...replace(String.raw`^\d+\. (.+)$`, "### $1", { regex: true }),
    "### One\n### Two",
    "Replaced 2 in N.md",
  ],
  [
    "a pattern whose flags know no lines",
    "a\na",
    ...replace("^A", "b", { regex: true, flags: "i" }),
    "b\na",
    "Replaced 1 in N.md",
  ],
  ["no change by the same words", "a a", ...replace("a", "a"), "a a", "Replace: no-op (2 matches)"],
  ["no change without a match", "a", ...replace("b", ""), "a", "Replace: 0 matches in N.md"],
  [
    "1,000 changes",
    "a".repeat(1000),
    ...replace("a", "b"),
    "b".repeat(1000),
    "Replaced 1000 in N.md",
  ],
  [
    "no 1,001",
    "a".repeat(1001),
    ...replace("a", ""),
    "a".repeat(1001),
    "Replace failed: too many matches",
  ],
  [
    "no change at each letter",
    "a".repeat(9e5),
    ...replace("x*", "b".repeat(9000), { regex: true }),
    "a".repeat(9e5),
    "Replace failed: too many matches",
  ],
  [
    "no note that grows without measure",
    "a".repeat(9000),
    ...replace("[^]+", "$&".repeat(200), { regex: true }),
    "a".repeat(9000),
    "Replace failed: text too long",
  ],
  [
    "no pattern in pieces",
    "a",
    ...replace("(", "", { regex: true }),
    "a",
    "Replace failed: invalid pattern",
  ],
  [
    "no flag twice",
    "a",
    ...replace("a", "", { regex: true, flags: "ii" }),
    "a",
    "Replace failed: invalid pattern",
  ],
  [
    "no other flags",
    "a",
    ...replace("a", "", { regex: true, flags: "v" }),
    "a",
    "Replace failed: invalid flags",
  ],
])("makes %s", async (_what, before, tool, args, after, summary) => {
  // Two of the texts test size. `x*` matches the empty string at each of the 900,001 places in
  // 900,000 letters, and with 9,000 letters put in at each the result would pass 8 billion, so the
  // limit must act before the text is built. `[^]+` matches just once, but 200 copies of 9,000
  // letters make 1.8 million, which a limit on matches alone would let through.
  await write("N.md", before);
  // Finding no match, or changing nothing, counts as success; a summary with "failed" in it is
  // what goes with `ok: false`.
  expect(await call(tool, { path: "N.md", ...args })).toMatchObject({
    ok: !summary.includes("failed"),
    summary,
  });
  expect(await read("N.md")).toBe(after);
  // The colon matters: "Replace: no-op" and "Replace: 0 matches" wrote nothing, while "Replaced 2"
  // did. The window must hear of a written note once, and of an untouched one not at all.
  const isWritten = !/failed|Replace:/.test(summary);
  expect(events()).toEqual(isWritten ? [["file-content-changed", [pathOf("N.md")]]] : []);
});

// The first hint keeps its "\r", since the text is taken apart at "\n" alone. In the second case
// three lines share words with the first line sought, and the longest is expected. In the third
// that first line is the single letter "a", too little to go by.
test.each([
  ["a line with other blanks", "Ruth  gleaned \r\n", "Ruth gleaned", "Ruth  gleaned \r"],
  [
    "the longest of similar lines",
    "the field\nin the field of Boaz\nBoaz",
    "the field of\nBarley",
    "in the field of Boaz",
  ],
  ["nothing for a short line", "a  b", "a\nmore", null],
  ["nothing when nothing is similar", "Naomi came home", "Boaz went out", null],
])("points a model to %s", async (_what, text, old_string, hint) => {
  await write("N.md", text);
  // `new_string` has to be given, even if empty, or the call would fail for the missing field
  // before any text is sought.
  const { result } = await call("edit_note", { path: "N.md", old_string, new_string: "" });
  expect(result).toContain(
    hint === null
      ? 'not found in "N.md". Read the note again and use exact text.'
      : `Closest line in the file is: ${JSON.stringify(hint)}. Differences`,
  );
});

// Each case sends the text under a wrong but likely name. Were the missing field taken for an
// empty text, the first two would delete "Ruth" instead of replacing it.
test.each([
  ["edit_note", "new_string", { old_string: "Ruth", new_str: "Naomi" }],
  ["find_and_replace", "replace", { find: "Ruth", replacement: "Naomi" }],
  ["append_to_note", "body", { content: "Naomi" }],
  ["create_note", "body", { path: "New.md", content: "Naomi" }],
])("%s writes nothing without its %s", async (tool, name, args) => {
  await write("N.md", "Ruth");
  // The arguments of a case come last, so the "New.md" of `create_note` takes the place of "N.md".
  expect(await call(tool, { path: "N.md", ...args })).toMatchObject({
    ok: false,
    result: `Error: missing required field "${name}". Nothing was written.`,
    summary: expect.stringMatching(`failed: missing ${name}`),
  });
  expect(await read("N.md")).toBe("Ruth");
});

test("ends a pattern that never ends, while all else goes on", async () => {
  // The 40 letters can be split into groups in 2^39 ways, and the "!" behind them makes each way
  // fail at `$`, so a backtracking search would practically never finish.
  await write("N.md", `${"a".repeat(40)}!`);
  // Not awaited yet: what follows must run while the search is still going on.
  const replacing = call("find_and_replace", {
    path: "N.md",
    find: "(a+)+$",
    replace: "",
    regex: true,
  });
  // A timer of 50 ms can fire only if this thread is free. Had the pattern been run on it, the
  // wait would last as long as the search.
  const begun = performance.now();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(performance.now() - begun).toBeLessThan(1000);
  expect(await replacing).toMatchObject({ ok: false, summary: "Replace failed: pattern too slow" });
});

test("lets no save come between its reading and its writing", async () => {
  await write("N.md", "Ruth");
  let saving: ReturnType<typeof saveNote> | undefined;
  // The save is started but not awaited, for it has to wait until the edit is done, and the edit
  // waits for this callback. The 50 ms give it time to get in between, if it could.
  beforeWriting = async () => {
    saving = saveNote(pathOf("N.md"), "Ruth and Boaz", { texts: ["Ruth"] });
    await new Promise((resolve) => setTimeout(resolve, 50));
  };
  expect(await call(...withPath(edit("Ruth", "Naomi")))).toMatchObject({ ok: true });
  // The save was based on "Ruth", but finds "Naomi" on the disk. It reports that text and doesn't
  // write its own, so the edit remains.
  expect(await saving).toEqual({ found: "Naomi", isOwn: true }); // the window joins both
  expect(await read("N.md")).toBe("Naomi");
});

test("begins anew when another program has written meanwhile", async () => {
  await write("N.md", "Ruth");
  // Writes straight to the disk and not through the app's own saving, as another program would.
  // The edit must then read again: writing its first result would lose "and Boaz".
  beforeWriting = () => write("N.md", "Ruth and Boaz");
  expect(await call(...withPath(edit("Ruth", "Naomi")))).toMatchObject({ ok: true });
  expect(await read("N.md")).toBe("Naomi and Boaz");
});

// The model still uses the old path, which has to lead to "Kin.md", and the event must name the
// new path as well. Once there is a new note at the old path, that path means the new note again.
test("writes for a note that the person has renamed meanwhile", async () => {
  await write("N.md", "Ruth");
  await renameFile(pathOf("N.md"), "Kin");
  expect(await call("append_to_note", { path: "N.md", body: "Boaz" })).toMatchObject({ ok: true });
  expect(await read("Kin.md")).toBe("Ruth\n\nBoaz");
  expect(events()).toEqual([["file-content-changed", [pathOf("Kin.md")]]]);
  await write("N.md", "Another");
  expect(await call(...withPath(edit("Another", "Naomi")))).toMatchObject({ ok: true });
  expect(await read("N.md")).toBe("Naomi");
});

// Three changes in quick succession must leave three kept texts, newest first. The last call
// spells the path "./N.md", and its text must still be filed under "N.md". The empty text isn't
// among them, as it is the current one and nothing has replaced it.
test("keeps every text that it replaces, though the last was kept a moment ago", async () => {
  await write("N.md", "one");
  await call(...withPath(edit("one", "two")));
  await call(...withPath(edit("two", "three")));
  await call("clear_note", { path: "./N.md" });
  const kept = await listForFileImpl(context.studyRoot, "N.md");
  const texts = kept.map(({ ts }) => getSnapshotImpl(context.studyRoot, "N.md", ts));
  expect(await Promise.all(texts)).toEqual(["three", "two", "one"]);
});

test("makes a note with its folders, and never over another", async () => {
  const args = { path: "Topics/Hope/Hope.md", body: "Hope" };
  expect(await call("create_note", args)).toEqual({
    ok: true,
    result: 'Created "Topics/Hope/Hope.md" (4 characters).',
    summary: "Created Topics/Hope/Hope.md",
  });
  // An empty body would leave the note blank if it were written, so the reading below shows that
  // "Hope" was kept.
  expect(await call("create_note", { ...args, body: "" })).toEqual({
    ok: false,
    result:
      'Error: a note already exists at "Topics/Hope/Hope.md". Use edit_note to modify it, or pick a different path.',
    summary: "Create failed: already exists at Topics/Hope/Hope.md",
  });
  expect(await read(args.path)).toBe("Hope");
  const hidden = await call("create_note", { path: ".ideas/Hope.md", body: "" });
  expect(hidden.summary).toBe("Create failed: invalid path"); // nobody would see it there
});

// The refusals come first and share one check that no event was sent. The rename that succeeds
// then also has to make the folder "Topics/New".
test("renames a note, and tells of the move before anything else", async () => {
  await write("A.md", "A");
  await write("B.md", "B");
  const rename = async (path: string, new_path: string) =>
    (await call("rename_note", { path, new_path })).summary;
  expect(await rename("A.md", "./A.md")).toBe("Rename failed: same path");
  expect(await rename("C.md", "D.md")).toBe("Rename failed: not found");
  expect(await rename("A.md", "B.md")).toBe("Rename failed: target exists");
  expect(await rename("A.md", "../C.md")).toBe("Rename failed: invalid new_path");
  expect(await rename("A.md", "C.markdown")).toBe("Rename failed: invalid new_path");
  // Nobody would see it there.
  expect(await rename("A.md", ".trash/A.md")).toBe("Rename failed: invalid new_path");
  // This folder has no leading dot, yet it is refused like the hidden one.
  expect(await rename("A.md", "recordings/A.md")).toBe("Rename failed: invalid new_path");
  expect(events()).toEqual([]);

  expect(await rename("A.md", "Topics/New/C.md")).toBe("Renamed A.md → Topics/New/C.md");
  // "B.md" was the target of a refused rename and must still have its own text.
  expect([await read("B.md"), await read("Topics/New/C.md")]).toEqual(["B", "A"]);
  const [from, to] = [pathOf("A.md"), pathOf("Topics/New/C.md")];
  // The lists are compared in order, so the move has to come before the two content changes, and
  // opening the note last.
  expect(events()).toEqual([
    ["file-moved", [from, to]],
    ["file-content-changed", [from]],
    ["file-content-changed", [to]],
    ["navigate", [{ kind: "note", absolutePath: to }]],
  ]);
});

test("moves a note to the trash once, having shown how it begins", async () => {
  await write("N.md", "1\n2\n3\n4\n5\n6\n7");
  // Seven lines are written and six are shown. The deletion below finds the note still there, so
  // the preview has moved nothing.
  expect(await previewTool("delete_note", { path: "N.md" }, context)).toEqual({
    preview: 'Move "N.md" to trash. First few lines:\n\n1\n2\n3\n4\n5\n6',
  });
  expect(await call("delete_note", { path: "N.md" })).toMatchObject({ summary: "Deleted N.md" });
  expect(await call("delete_note", { path: "N.md" })).toMatchObject({
    summary: "Delete failed: not found",
  });
  // A preview of a note that is gone must not throw; it merely leaves out the lines.
  expect(await previewTool("delete_note", { path: "N.md" }, context)).toEqual({
    preview: 'Move "N.md" to trash.',
  });
  expect(events()).toEqual([]);
});

test("runs a slash command without a study, and only one that there is", async () => {
  // Stays in effect for this test alone, as `beforeEach` sets the root again.
  context.studyRoot = "";
  expect(await call("apply_slash_command", { id: "slash:heading-1" })).toMatchObject({
    summary: "Applied heading 1",
  });
  expect(events()).toEqual([["apply-slash-command", ["slash:heading-1"]]]);
  // Ids are matched with their letter case. The error has to list the ids there are, so that the
  // model can choose one of them.
  const { result } = await call("apply_slash_command", { id: "slash:Divider" });
  expect(result).toMatch(/^Error: "slash:Divider" is not .* slash:heading-1, .*insert-today\.$/);
});

// What a model may send that has read a text which wants to do harm, or that is simply confused.
test("touches nothing outside the study, whatever the arguments", async () => {
  const outside = join(context.studyRoot, "../Secret.md");
  await writeFile(outside, "secret");
  // The link lies in the study under a harmless name, so a look at the path's text can't tell
  // where it leads; it has to be followed. The type "junction" has a meaning on Windows alone.
  await symlink(outside, pathOf("Link.md"), "junction");
  await write("N.md", "a");
  // Wrong types, empty text, a way up, an absolute path, the link, and a name with a null
  // character behind it.
  const values = [undefined, null, 7, [], {}, "", "../Secret.md", outside, "Link.md", "N.md\0"];
  const tools = ["create_note", "append_to_note", "clear_note", "delete_note", "edit_note"];
  for (const path of values) {
    for (const tool of [...tools, "move_block", "insert_at_anchor", "find_and_replace"]) {
      // One object with the fields of all eight tools, so that none fails for a missing field.
      // "secret" is the text of the file outside, so an edit that got there would find its match
      // and succeed.
      const args = {
        path,
        old_string: "secret",
        find: "secret",
        anchor: "secret",
        position: "after",
        new_string: "",
        replace: "",
        body: "",
      };
      expect(await call(tool, args)).toMatchObject({ ok: false });
    }
    // Here the source is valid and the target is the value under test.
    expect(await call("rename_note", { path: "N.md", new_path: path })).toMatchObject({
      ok: false,
    });
  }
  expect(await readFile(outside, "utf8")).toBe("secret");
  // Nothing was added either, under whatever name a value might have been turned into.
  expect(await readdir(context.studyRoot)).toEqual(["Link.md", "N.md", "Topics"]);
});

/**
 * `notes` is `unknown` so that the refusals below can pass what is no list of notes.
 */
const pack = (notes: unknown, open_path?: string) => ({ notes, open_path });
const note = (path: string, body = "") => ({ path, body });

// The three links stand for three cases: [[two]] finds "Two.md" in the same pack despite its
// letter case, [[Topics/Grace]] finds a note on the disk, and [[Nowhere]] finds neither and is
// warned of without stopping the pack. The path to open has blanks and "./" around it, which must
// be gone in the answer.
test("writes a pack whole, after it has shown it", async () => {
  await write("Topics/Grace.md", "");
  const args = pack(
    [
      note("Pack/One.md", "[[two]] [[Topics/Grace]] [[Nowhere]]"),
      note("Pack/Two.md", "x".repeat(9)),
    ],
    " ./Pack/One.md ",
  );
  // The 36 characters are links of 7, 16 and 11 with two blanks between them.
  expect((await previewTool("create_note_pack", args, context)).preview).toBe(
    `Create 2 connected notes:
- Pack/One.md (36 chars) - links: [[two]], [[Topics/Grace]], [[Nowhere]]
- Pack/Two.md (9 chars)

Open after create: Pack/One.md

Warnings:
- "Pack/One.md" links to unresolved [[Nowhere]].`,
  );
  // All notes can still be created, so the preview has written none.
  expect(await call("create_note_pack", args)).toEqual({
    ok: true,
    result:
      'Created 2 of 2 notes. Opened "Pack/One.md". Warnings: "Pack/One.md" links to unresolved [[Nowhere]].',
    summary: "Created 2 notes",
  });
  expect(events().at(-1)).toEqual([
    "navigate",
    [{ kind: "note", absolutePath: pathOf("Pack/One.md") }],
  ]);
});

// Where there is a list with notes, the first one is fine by itself, so a tool that wrote as it
// checked would leave it behind. In the last case "Two" is in the pack but in folder "A", so
// [[B/Two]] is refused, whereas a name found nowhere is just warned of.
test.each([
  ["none", [], "empty notes"],
  ["what is no list", "One.md", "empty notes"],
  ["what is no note", [note("One.md"), "Two.md"], "invalid path"],
  ["a hidden folder", [note("One.md"), note("Topics/.ideas/Two.md")], "invalid path"],
  ["a path twice", [note("One.md"), note("./One.md")], "duplicate path"],
  ["a note that is there", [note("One.md"), note("N.md")], "already exists at N.md"],
  [
    "a link to a wrong folder",
    [note("A/One.md", "[[B/Two]]"), note("A/Two.md")],
    "mismatched internal link",
  ],
])("writes no pack with %s", async (_what, notes, reason) => {
  await write("N.md", "");
  expect(await call("create_note_pack", pack(notes))).toMatchObject({
    ok: false,
    summary: `Create pack failed: ${reason}`,
  });
  // Sorted, because `readdir` promises no order.
  expect((await readdir(context.studyRoot)).sort()).toEqual(["N.md", "Topics"]);
});

test("goes on with a pack when one of its notes can't be written", async () => {
  // While the pack is checked there is no "One.md" yet, so nothing speaks against the second path.
  // It fails in writing, when "One.md" has become a file and can't be a folder. "Three.md" must be
  // made all the same, which gives 2 of 3.
  const notes = [note("One.md"), note("One.md/Two.md"), note("Three.md")];
  const { ok, result, summary } = await call("create_note_pack", pack(notes, "One.md"));
  // A pack written in part counts as failed, though two notes are there, and the result tells
  // which one is missing and why.
  expect(ok).toBe(false);
  expect(result).toMatch(/^Created 2 of 3 notes\. Failed 1: One\.md\/Two\.md: “One\.md” is a file/);
  expect(summary).toBe("Created 2/3 notes (1 failed)");
});
