/*
 * Tests how calls are run, retried and previewed, with two stand-alone tools and two error hooks
 * put into the shared registries once for all tests. Each test starts with a fresh temporary study
 * that holds one note, "Topics/Paul.md", with the text "grace alone". The edit tool and the second
 * hook write to a common log, from which the tests read which attempts took place and what the
 * hooks' context held. Calls go through the real runner and the real disk.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeAll, beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { linkIndex } from "../../links/service";
import { getString } from "./arguments";
import { editHookRegistry } from "./edit-hooks";
import { type AiToolModule, type ToolContext, ToolError, toolRegistry } from "./registry";
import { previewTool, runTool } from "./runner";
import { readNoteFile, resolveStudyPath } from "./study-paths";

/**
 * Must equal the runner's message letter for letter, as the table below compares whole outcomes.
 */
const NO_STUDY =
  "Error: no study is open. Tell the user to open a study folder before asking the AI to read, search, or write notes.";

/**
 * One object for all tests: its study root is set anew before each of them, and some tests empty
 * it again.
 */
const context: ToolContext = {
  studyRoot: "",
  graph: linkIndex,
  activeTranslation: "kjv",
  availableTranslations: [],
};

/** Replaces a word of a note. */
const editNote: AiToolModule<{ path: string; old: string; text: string }> = {
  name: "edit_note",
  kind: "fs",
  parallelGroup: "sequential",
  parse: (args) => ({
    path: getString(args, "path"),
    old: getString(args, "old_string"),
    text: getString(args, "new_string"),
  }),
  async execute({ path, old, text }, toolContext, hookContext) {
    const absolutePath = await resolveStudyPath(toolContext, path, "Edit");
    const before = await readNoteFile(absolutePath, path, "Edit");
    // The comparison heeds letter case, which gives the hooks something to mend. Being a
    // ToolError, the failure leads to another try; a plain Error would end the call.
    if (!before.includes(old)) throw new ToolError(`No "${old}".`, "Edit failed: not found");
    // Logged only once the word is found, so a failed attempt leaves no entry. It shows that path
    // and text were filled in before the tool ran.
    seen.push(`${hookContext.filePath}: ${hookContext.fileContent}`);
    await writeFile(absolutePath, before.replace(old, text));
    return { ok: true, result: "Edited.", summary: `Edited ${path}` };
  },
  preview: ({ path, old }) => {
    // A plain Error from a preview, to see that the caller falls back to showing the raw call.
    if (old === "") throw new Error("nothing to replace");
    return { preview: `Change "${old}" in ${path}` };
  },
};

const getVerse: AiToolModule = {
  name: "get_verse",
  kind: "bible",
  parallelGroup: "read",
  parse: (args) => args,
  async execute(args) {
    // Not a ToolError, so the runner has to word this failure itself.
    if ((args as { verse?: number }).verse === 0) throw new Error("no verse 0");
    return { ok: true, result: JSON.stringify(args), summary: "Looked up" };
  },
};

let seen: string[];

// Runs once, because the registry throws on a second tool of the same name. The order of the hooks
// matters: the second is offered the arguments that the first has already lowered.
beforeAll(() => {
  toolRegistry.register(editNote);
  toolRegistry.register(getVerse);
  // Two hooks that help a model which has the case wrong, then the language.
  editHookRegistry.register("onError", ({ args }) => ({
    retry: true,
    args: { ...args, old_string: getString(args, "old_string").toLowerCase() },
  }));
  editHookRegistry.register("onError", ({ args }, error) => {
    seen.push(`second try for ${error.modelMessage}`);
    if (getString(args, "old_string") === "broken") throw new Error("a hook is broken");
    if (getString(args, "old_string") !== "gnade") return undefined;
    return { retry: true, args: { ...args, old_string: "grace" } };
  });
});

beforeEach(async () => {
  seen = [];
  context.studyRoot = await makeTemporaryFolder();
  await mkdir(join(context.studyRoot, "Topics"));
  await writeFile(join(context.studyRoot, "Topics/Paul.md"), "grace alone");
});

// The rows also fix the order of the checks: "fly" is refused before its broken arguments are
// parsed, and "[]" is refused before the missing study is noticed.
test.each([
  [
    "a tool that nobody knows, whatever it is called with",
    "fly",
    "{",
    'Error: unknown tool "fly".',
    "Unknown tool: fly",
  ],
  [
    "a tool that is not there yet",
    "read_note",
    "{}",
    'Error: unknown tool "read_note".',
    "Unknown tool: read_note",
  ],
  [
    "arguments in pieces before the missing study",
    "edit_note",
    "[]",
    "Error: could not parse arguments JSON: arguments must be a JSON object. Got: []",
    "Bad tool arguments",
  ],
  ["a note's tool without a study", "edit_note", "", NO_STUDY, "No study open"],
  [
    "an unexpected fault",
    "get_verse",
    '{"verse":0}',
    "Error executing tool: no verse 0",
    "Tool error: no verse 0",
  ],
])("refuses %s", async (_name, tool, args, result, summary) => {
  context.studyRoot = "";
  expect(await runTool(tool, args, context)).toEqual({ ok: false, result, summary });
});

test("takes an empty text for no arguments, and the Bible without a study", async () => {
  context.studyRoot = "";
  expect(await runTool("get_verse", "", context)).toMatchObject({ ok: true, result: "{}" });
});

test("cuts what it repeats of arguments that it can't read", async () => {
  const { result } = await runTool("get_verse", "x".repeat(5000), context);
  // Of 5000 characters only the first 200 come back to the model.
  expect(result.endsWith(`Got: ${"x".repeat(200)}`)).toBe(true);
});

const edit = (old: string) =>
  runTool(
    "edit_note",
    JSON.stringify({ path: "Topics/Paul.md", old_string: old, new_string: "faith" }),
    context,
  );
/**
 * Reads the disk at each call, so it shows what the edit really left there.
 */
const readPaul = () => readFile(join(context.studyRoot, "Topics/Paul.md"), "utf8");

test("has hooks try a failed edit again, each of them once", async () => {
  expect(await edit("GRACE")).toMatchObject({ ok: true, summary: "Edited Topics/Paul.md" });
  expect(await readPaul()).toBe("faith alone");
  // "GRACE" fails, the first hook lowers it and "grace" succeeds. A single entry proves that the
  // second hook wasn't asked.
  expect(seen).toEqual(["Topics/Paul.md: grace alone"]);
});

test("offers the next hook what has gone wrong since", async () => {
  expect(await edit("Gnade")).toMatchObject({ ok: true });
  // "Gnade" is lowered to "gnade" and fails again. The second hook is given that newer failure,
  // not the one about "Gnade", and swaps in "grace".
  expect(seen).toEqual(['second try for No "gnade".', "Topics/Paul.md: grace alone"]);
});

test("tells the last failure when no hook can help, and survives a broken hook", async () => {
  // The first hook's try with "works" fails and the second hook declines, so the failure told is
  // about the lowered word.
  expect(await edit("WORKS")).toEqual({
    ok: false,
    result: 'No "works".',
    summary: "Edit failed: not found",
  });
  // The second hook throws here; its plain Error still ends as an outcome and not as a rejected
  // promise.
  expect(await edit("broken")).toMatchObject({
    ok: false,
    summary: "Tool error: a hook is broken",
  });
  expect(await readPaul()).toBe("grace alone");
});

test("previews a call, or shows it as it was sent", async () => {
  const args = { path: "Paul.md", old_string: "grace" };
  expect(await previewTool("edit_note", args, context)).toEqual({
    preview: 'Change "grace" in Paul.md',
  });
  expect(await previewTool("edit_note", { old_string: "" }, context)).toEqual({
    preview: 'edit_note({"old_string":""})',
  });
  // The arguments are cut at 200 characters: the opening up to the first x takes 9 and leaves room
  // for 191. The tool isn't registered in this test, so the raw form is used.
  expect(await previewTool("delete_note", { path: "x".repeat(300) }, context)).toEqual({
    preview: `delete_note({"path":"${"x".repeat(191)})`,
  });
});

test("takes each tool once, and runs alone what it doesn't know", () => {
  expect(() => toolRegistry.register(getVerse)).toThrow(
    "Duplicate AI tool registration: get_verse",
  );
  // The unknown "fly" falls into the stricter group, so it can't run beside other calls.
  expect(["get_verse", "edit_note", "fly"].map((name) => toolRegistry.groupOf(name))).toEqual([
    "read",
    "sequential",
    "sequential",
  ]);
});
