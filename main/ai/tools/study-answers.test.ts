/*
 * Checks what the note tools answer to a model: the text that it reads and the short summary that
 * goes with it. Most cases call a tool by name on one shared context, whose study is a copy of the
 * fixture study and whose link index is started once before them. Two tests change the study root,
 * to try out long answers and a study that the index doesn't hold. The call that does reach the
 * windows comes last, as the table expects none before it.
 */
import { EventEmitter } from "node:events";
import { cp, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeAll, expect, test, vi } from "vitest";
import { copyFixtureStudy } from "../../../test/harness/fixture-study";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { callTool, makeToolContext } from "../../../test/harness/tool-context";
import { broadcast } from "../../frame/windows";
import { LinkIndexService } from "../../links/service";
import { registerAllTools } from "./all-tools";

// With `spy` the module keeps its real code, and its calls are recorded for the checks of
// `broadcast`.
vi.mock("../../frame/windows", { spy: true });

const context = makeToolContext({ graph: new LinkIndexService() });
const NOT_READY = "(graph index not ready yet — the study just opened. Try again in a moment.)";

beforeAll(async () => {
  registerAllTools();
  context.studyRoot = join(await makeTemporaryFolder("file"), "Study");
  await cp(await copyFixtureStudy(), context.studyRoot, { recursive: true });
  // Has to come after the registration and before `start`: until the index is built, a tool that
  // needs links says so instead of claiming that there are none.
  const { result } = await callTool(context, "find_hub_notes");
  expect(result).toBe(NOT_READY);
  await context.graph.start(context.studyRoot, new EventEmitter());
});

const INVALID = (path: string) =>
  `Error: invalid path "${path}". Use a path relative to the study root, e.g. "Topics/Faith.md".`;
const SON = "Sermons/The lost son.md";
const EPHESIANS = "Topics/Grace/Grace — Ephesians 2.8-9.md";

// Each row has a tool, its arguments, a part of the result and a part of the summary. Odd
// arguments are covered too: depth "2" is a string and counts as 1, depth 9 is held to 4, and a
// limit of 1.9 becomes 1. The empty result in the row for depth 9 matches anything, so there only
// the summary and `ok` tell.
test.each<[string, object, string, string]>([
  ["read_note", { path: "../x.md" }, INVALID("../x.md"), "Read failed: invalid path"],
  [
    "read_note",
    { path: "Studies/Psalm 23.markdown" },
    'Error: only .md files can be read. Got "Studies/Psalm 23.markdown".',
    "Read failed: not a markdown file",
  ],
  [
    "read_note",
    { path: "Library/../Library/Bible names/Beth-el.md" },
    '<note path="Library/../Library/Bible names/Beth-el.md">\n',
    "Read Library/../Library/Bible names/Beth-el.md",
  ],
  [
    "list_notes",
    { folder: "Library" },
    "Library/Bible names/Beth-el.md\nLibrary/Weights and measures/Cubit.md\nLibrary/Weights and measures/Talent.md",
    "Listed 3 notes in Library",
  ],
  ["list_notes", { folder: "Letters" }, "(no notes found)", "Listed 0 notes in Letters"],
  [
    "search_notes",
    { query: " NOTHING but a daughter " },
    "1. Studies/Ruth/Outline.md\n   …",
    'Searched "NOTHING but a daughter" — 1 hit',
  ],
  [
    "search_notes",
    { query: "a labourer earned" },
    'No matches for "a labourer earned" (library/pack notes were excluded — pass include_library: true to also search them).',
    'Searched "a labourer earned" — 0 hits',
  ],
  [
    "search_notes",
    { query: "a labourer earned", include_library: true },
    "1. Library/Weights and measures/Talent.md\n   …",
    'Searched "a labourer earned" — 1 hit',
  ],
  ["search_notes", { query: 7 }, "Error: empty query.", "Search failed: empty query"],
  [
    "open_note",
    { path: "Hope.md" },
    'Error: no note exists at "Hope.md". Search or list first to confirm the path.',
    "Open failed: not found",
  ],
  [
    "get_backlinks",
    { path: EPHESIANS },
    "Topics/Grace/Grace — Romans 5.20.md — via [[Grace — Ephesians 2.8-9]]",
    `Backlinks: 2 to ${EPHESIANS}`,
  ],
  [
    "get_backlinks",
    { path: "Hope.md" },
    '(no notes link to "Hope.md")',
    "Backlinks: 0 for Hope.md",
  ],
  [
    "get_outgoing_links",
    { path: EPHESIANS },
    `[[Ephesians 2:8-9]] → (unresolved)\n[[Ephesians 2:8-9]] → (unresolved)\n[[The lost son]] → ${SON}`,
    `Outgoing: 3 from ${EPHESIANS}`,
  ],
  [
    "find_related_notes",
    { path: EPHESIANS, depth: "2" },
    `${SON}\nTopics/Grace/Grace — Romans 5.20.md`,
    `Related: 2 within depth 1 of ${EPHESIANS}`,
  ],
  ["find_related_notes", { path: EPHESIANS, depth: 9 }, "", `within depth 4 of ${EPHESIANS}`],
  ["find_orphan_notes", { path: 7 }, "Library/Bible names/Beth-el.md\n", "Orphans: "],
  ["find_hub_notes", { limit: 1.9 }, " link(s)", "Hubs: top 1"],
  [
    "find_notes_by_tag",
    { tag: "SALVATION" },
    `${EPHESIANS}\nTopics/Grace/Grace — Romans 5.20.md`,
    "Tag lookup: 2 for #SALVATION",
  ],
  ["find_notes_by_tag", { tag: "#" }, "(no notes carry #)", "Tag lookup: 0 for #"],
  ["find_notes_by_tag", { tag: " " }, "Error: tag is required.", "Tag lookup failed: empty tag"],
])("%s answers %j", async (tool, args, result, summary) => {
  const answer = await callTool(context, tool, args);
  expect(answer.result).toContain(result);
  expect(answer.summary).toContain(summary);
  // The expected summary decides: with "failed" in it, `ok` must be false, otherwise true. An
  // empty list or a search without hits is thus a success.
  expect(answer.ok).toBe(!summary.includes("failed"));
  expect(broadcast).not.toHaveBeenCalled();
});

test("leaves out at the study's top what the person hasn't written", async () => {
  const { result } = await callTool(context, "list_notes");
  const paths = result.split("\n");
  expect(paths[0]).toBe("A week in the Psalms.md");
  expect(paths.some((path) => /^(Library|attachments|\.)/.test(path))).toBe(false);
  const all = await callTool(context, "list_notes", { include_library: true });
  // The three more are the notes that the table lists for the folder Library.
  expect(all.result.split("\n")).toHaveLength(paths.length + 3);
});

test("cuts what is too long, and says so", async () => {
  const studyRoot = await makeTemporaryFolder();
  await mkdir(join(studyRoot, "Topics/Library"), { recursive: true });
  const write = (path: string, text: string) => writeFile(join(studyRoot, path), text);
  // Each note links to A twice, so 250 notes give 500 backlinks. Their folder Library lies below
  // Topics, not at the top, so a plain listing still has them.
  for (let i = 0; i < 250; i++) await write(`Topics/Library/${i}.md`, `${i}\n[[A]] [[A|${i}]]`);
  // 31,990 letters and the 12 characters after them make 32,002, two more than the first reading
  // below shows.
  await write("A.md", `${"a".repeat(31_990)} hope in all`);
  const study = makeToolContext({ studyRoot, graph: new LinkIndexService() });
  await study.graph.start(studyRoot, new EventEmitter());

  const note = (await callTool(study, "read_note", { path: "A.md" })).result;
  expect(note).toContain("hope in a\n\n[…note truncated; 2 more characters not shown]\n</note>");
  // The smaller context limit shortens the reading: 32,002 less 24,002 leaves 8,000 characters
  // shown.
  const small = makeToolContext({ studyRoot, contextLimit: 8000 });
  expect((await callTool(small, "read_note", { path: "A.md" })).result).toContain("; 24002 more");
  const list = await callTool(study, "list_notes");
  // 200 paths, an empty line and the notice.
  expect(list.result.split("\n")).toHaveLength(202);
  expect(list.result).toMatch(/\n\n\[…truncated at 200 entries\]$/);
  const backlinks = await callTool(study, "get_backlinks", { path: "A.md" });
  expect(backlinks.result).toMatch(/\n\n\[…truncated at 50 of 500 backlinks\]$/);
  expect(backlinks.summary).toBe("Backlinks: 500 to A.md");

  const hits = await callTool(study, "search_notes", { query: "[[A]]" });
  // All 250 notes hold the query, but this summary counts only the 20 hits that are given, while
  // the one for backlinks tells the full 500.
  expect(hits.summary).toBe('Searched "[[A]]" — 20 hits');
  const hope = (await callTool(study, "search_notes", { query: "hope" })).result;
  // The excerpt starts 80 characters before the match, at 79 letters and a blank, and runs to the
  // end of the note.
  expect(hope).toBe(`1. A.md\n   …${"a".repeat(79)} hope in all`);
});

test("knows no links of a study that the person has left", async () => {
  // A copy, so that `context` keeps its study for the next test. The index is the same and still
  // holds the first study; the other root alone makes the tool refuse.
  const left = { ...context, studyRoot: await makeTemporaryFolder() };
  expect((await callTool(left, "find_orphan_notes")).result).toBe(NOT_READY);
});

test("opens a note in the windows", async () => {
  await callTool(context, "open_note", { path: SON });
  const absolutePath = join(context.studyRoot, SON);
  // The model names the note by a relative path, but the windows get the absolute one.
  expect(broadcast).toHaveBeenCalledWith("study:navigate", { kind: "note", absolutePath });
});
