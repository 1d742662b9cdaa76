/*
 * Tests the hooks of note edits by running them as an edit would and looking at what they leave:
 * the result text handed to the model, or the files in a temporary folder. The "postExecute" hooks
 * go through runEditHooks around a finished edit, while the "postWrite" hooks are taken from the
 * registry and called directly. All tests share that one registry, so the hooks are registered
 * once, before the first test.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { makeRandom } from "../../../test/harness/random";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { editHookRegistry, runEditHooks } from "./edit-hooks";
import { registerAllEditHooks } from "./note-checks";
import type { EditHookContext } from "./registry";

beforeAll(registerAllEditHooks);
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const contextOf = (more: Partial<EditHookContext>): EditHookContext => ({
  toolName: "edit_note",
  originalArgs: {},
  args: {},
  filePath: "Ruth.md",
  studyRoot: "/Study",
  retryCount: 0,
  ...more,
});

/** What the model is warned of after an edit that has left this text. */
async function readWarnings(fileContent: string): Promise<string[]> {
  // Stands in for the edit itself, so that whatever follows "Edited." in the result comes from the
  // hooks.
  const execution = { ok: true, result: "Edited.", summary: "Edited Ruth.md" };
  const context = contextOf({ fileContent });
  const { result, ...rest } = await runEditHooks(context, "postExecute", async () => execution);
  // The warnings go into the result alone; a hook that touched the summary or `ok` would fail here
  // in each case.
  expect(rest).toEqual({ ok: true, summary: "Edited Ruth.md" });
  const [first, ...warnings] = result.split("\n\n\u26a0\ufe0f Warning: ");
  expect(first).toBe("Edited.");
  return warnings;
}

const FENCE = "Unclosed code block detected in Ruth.md. You may want to review the file.";
const YAML = "YAML frontmatter may be corrupted in Ruth.md. Please review.";
const links = (count: number) => `${count} potentially broken wikilink(s) detected in Ruth.md.`;

// Expected warnings stand in the order in which the hooks were registered: fence, links, front
// matter. Three fences split the text into four parts, and an even number of parts means that one
// fence is open.
test.each([
  ["an empty note", "", []],
  ["three fences", "```\na\n```\n```", [FENCE]],
  ["four fences", "```\na\n```\n```\n```", []],
  ["a closed link", "[[Ruth]] and\n[[Boaz|him]]", []],
  ["an open link behind a closed one", "[[Ruth]] and [[Boaz", [links(1)]],
  ["a link that closes in the next line", "[[Ru\nth]]", [links(1)]],
  ["open links with nothing closed between", "[[Ruth\n[[Boaz\n[[Naomi", [links(1)]],
  ["sound front matter", "---\ntopics:\n  - Kin\n\ncreated: 2024-05-01\n---\n", []],
  ["bare words in the front matter", "---\ntopics: Kin\nbare words\n---\n", [YAML]],
  ["front matter that doesn't end", "---\nbare words\n", []],
  ["front matter after an empty line", "\n---\nbare words\n---\n", []],
  ["all at once", "---\nbare\n---\n```\n[[Ruth", [FENCE, links(1), YAML]],
])("warns the model of %s as it should", async (_name, text, expected) => {
  expect(await readWarnings(text)).toEqual(expected);
});

test("counts open links as the pattern does, without its time", async () => {
  const random = makeRandom(1);
  const signs = ["[", "[", "[[", "]", "]]", "\n", "\r\n", "\u2028", "a"];
  for (let i = 0; i < 3000; i++) {
    const text = Array.from({ length: 12 }, () => signs[Math.floor(random() * signs.length)]).join(
      "",
    );
    const count = text.match(/\[\[[^\]]*(?!\])$/gm)?.length ?? 0;
    expect(await readWarnings(text), JSON.stringify(text)).toEqual(count > 0 ? [links(count)] : []);
  }
  const begun = performance.now();
  // From each "[" the pattern would run to the "]" and back again, so its steps grow with the
  // square of the length.
  await readWarnings(`${"[".repeat(200_000)}]`);
  expect(performance.now() - begun).toBeLessThan(1000); // the pattern takes more than a minute
});

test("keeps the last three texts beside the note, and a person's own files", async () => {
  const studyRoot = await makeTemporaryFolder();
  const own = ["Ruth.md.backup.final", "Ruth.md.backup.2 old", "Ruth.md", "Ruth.md.backup."];
  for (const name of own) await writeFile(join(studyRoot, name), "mine");
  // Fakes the date alone, since the backups are named by it; timers stay real.
  vi.useFakeTimers({ toFake: ["Date"] });
  // The step from three digits to four shows that times are compared as numbers: sorted as text,
  // 999 would pass for the newest and be kept in place of 1000.
  for (const time of [999, 1000, 1001, 1002]) {
    vi.setSystemTime(time);
    for (const hook of editHookRegistry.get("postWrite"))
      await hook(`at ${time}`, contextOf({ studyRoot }));
  }
  const kept = ["Ruth.md.backup.1000", "Ruth.md.backup.1001", "Ruth.md.backup.1002"];
  expect((await readdir(studyRoot)).sort()).toEqual([...own, ...kept].sort());
  expect(await readFile(join(studyRoot, "Ruth.md.backup.1002"), "utf8")).toBe("at 1002");
});

test("lets an edit stand whose backup fails", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const context = contextOf({ studyRoot: "/nowhere" });
  // The folder is missing, so the write is refused. An error let through by the hook would fail
  // the test at this await.
  for (const hook of editHookRegistry.get("postWrite")) await hook("text", context);
  expect(warn).toHaveBeenCalledWith("Failed to create backup:", expect.any(Error));
});
