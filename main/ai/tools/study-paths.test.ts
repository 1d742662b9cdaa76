/*
 * Checks that a path named by a model is either resolved within the study or refused, and that the
 * guards fail with the exact message and summary. The tests share one folder, set up once, that
 * holds the study, another folder beside it, and links that lead inside, outside or back to
 * themselves. The last test writes into that study, so the cases before it see the folders of its
 * note as still missing.
 */
import { mkdir, readFile, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { ToolError } from "./registry";
import {
  createNoteFile,
  readNoteFile,
  requireFileExists,
  requireFileMissing,
  requireMdPathLenient,
  requireMdPathStrict,
  resolveStudyPath,
  safeJoinForPreview,
} from "./study-paths";

let folder: string;
let study: { studyRoot: string };

beforeAll(async () => {
  folder = await makeTemporaryFolder("file");
  const studyRoot = join(folder, "Study");
  study = { studyRoot };
  await mkdir(join(studyRoot, "Topics"), { recursive: true });
  await writeFile(join(studyRoot, "E\u0301lie.md"), "From a Mac");
  // Its name begins with "Study" as well, so comparing the two paths as mere strings, without a
  // separator, would take it for a part of the study.
  await mkdir(join(folder, "Study of another"));
  await writeFile(join(studyRoot, "Topics/Faith.md"), "Faith");
  await writeFile(join(folder, "Study of another/Secret.md"), "Secret");
  // The type "junction" matters on Windows only; other systems ignore it.
  await symlink(join(folder, "Study of another"), join(studyRoot, "Friends"), "junction");
  await symlink(
    join(folder, "Study of another/Secret.md"),
    join(studyRoot, "Secret.md"),
    "junction",
  );
  // The target doesn't exist, so a check that looks only at existing files would miss that writing
  // here makes a note outside the study.
  await symlink(join(folder, "Study of another/New.md"), join(studyRoot, "New.md"), "junction");
  await symlink("Loop.md", join(studyRoot, "Loop.md"), "junction");
  await symlink(join(studyRoot, "Topics"), join(studyRoot, "Themes"), "junction");
  await symlink(studyRoot, join(folder, "Link to study"), "junction");
});

// Each row has a name for the case, the path as the model gives it, and the expected place
// relative to the study, or `null` for a refusal. A link that stays inside keeps the name that was
// asked for: "Themes/Faith.md" doesn't turn into "Topics/Faith.md".
test.each([
  ["a note", "Topics/Faith.md", "Topics/Faith.md"],
  ["a note whose accents are stored in another way", "\u00c9lie.md", "E\u0301lie.md"],
  [
    "a note yet to be made, in folders yet to be made",
    "Paul/Letters/Rome.md",
    "Paul/Letters/Rome.md",
  ],
  ["a way that turns back", "Topics/../Faith.md", "Faith.md"],
  ["the study itself", ".", ""],
  ["a name that begins with dots", "..Faith.md", "..Faith.md"],
  ["a link that stays inside", "Themes/Faith.md", "Themes/Faith.md"],
  [
    "a way below a note, which the tool itself finds missing",
    "Topics/Faith.md/a.md",
    "Topics/Faith.md/a.md",
  ],
  ["no way out", "../Study of another/Secret.md", null],
  ["no way out by a detour", "Topics/../../Study of another/Secret.md", null],
  ["no absolute path", "/etc/passwd", null],
  ["no NUL", "Topics/Faith.md\0.md", null],
  ["no linked folder that lies outside", "Friends/Secret.md", null],
  ["nothing yet to be made in such a folder", "Friends/Notes/New.md", null],
  ["no link to a note outside", "Secret.md", null],
  ["no link to where a note outside could be made", "New.md", null],
  ["no link to itself", "Loop.md", null],
  ["nothing empty", "", null],
  ["no number", 7, null],
])("lets a model name %s", async (_name, path, expected) => {
  // For "." the expected part is empty, and `join` then gives the study root itself.
  const expectedPath = expected === null ? null : join(study.studyRoot, expected);
  expect(await safeJoinForPreview(study, path)).toBe(expectedPath);
  // Nothing may be awaited between this call and the expectations below, or a refusal could count
  // as an unhandled rejection.
  const resolving = resolveStudyPath(study, path, "Read");
  if (expectedPath !== null) return expect(resolving).resolves.toBe(expectedPath);
  await expect(resolving).rejects.toEqual(
    new ToolError(
      `Error: invalid path "${path}". Use a path relative to the study root, e.g. "Topics/Faith.md".`,
      "Read failed: invalid path",
    ),
  );
});

test("takes a study that is itself reached by a link", async () => {
  const studyRoot = join(folder, "Link to study");
  const path = await resolveStudyPath({ studyRoot }, "Topics/Faith.md", "Read");
  // The answer starts with the root as it was given, not with the folder that the link leads to.
  expect(path).toBe(join(studyRoot, "Topics/Faith.md"));
});

test("tells what is wrong with a path in the words of the tool", async () => {
  const faith = join(study.studyRoot, "Topics/Faith.md");
  const hope = join(study.studyRoot, "Topics/Hope.md");
  // Each guard is wrapped in a function, so that it runs only in the loop below. The second and
  // third entries show the two ways to refuse a wrong ending: the strict guard names the verb, the
  // lenient one calls the path invalid.
  const failures: [() => unknown, string, string][] = [
    [
      () => resolveStudyPath(study, "../x.md", "Rename", "new_path"),
      'Error: invalid new_path "../x.md". Use a .md path relative to the study root.',
      "Rename failed: invalid new_path",
    ],
    [
      () => requireMdPathStrict("a.txt", "Open", "opened"),
      'Error: only .md files can be opened. Got "a.txt".',
      "Open failed: not a markdown file",
    ],
    [
      () => requireMdPathLenient("a.markdown", "Edit"),
      'Error: invalid path "a.markdown". Use a .md path relative to the study root.',
      "Edit failed: invalid path",
    ],
    [
      () => requireFileExists(hope, "Hope.md", "Clear"),
      'Error: "Hope.md" does not exist.',
      "Clear failed: not found",
    ],
    [
      () => requireFileMissing(faith, "Faith.md", "Create"),
      'Error: a note already exists at "Faith.md". Use edit_note to modify it, or pick a different path.',
      "Create failed: already exists at Faith.md",
    ],
    [
      () => requireFileMissing(faith, "Faith.md", "Rename", "rename"),
      'Error: a note already exists at "Faith.md". Pick a different new_path.',
      "Rename failed: target exists",
    ],
    [
      () => readNoteFile(hope, "Hope.md", "Read"),
      `Error reading "Hope.md": ENOENT: no such file or directory, open '${hope}'`,
      "Read failed: Hope.md",
    ],
  ];
  for (const [guard, message, summary] of failures) {
    // The async wrapper turns what the `requireMdPath` guards throw at once into a rejection, so
    // one expectation serves them and the guards that return promises.
    await expect(async () => guard()).rejects.toEqual(new ToolError(message, summary));
  }
  // The ending counts in either case. These guards return nothing, so passing means that none of
  // them throws.
  for (const path of ["a.md", "a.MD"]) {
    requireMdPathStrict(path, "Read", "read");
    requireMdPathLenient(path, "Read");
  }
});

test("makes the folders of a new note, and none over another", async () => {
  const path = join(study.studyRoot, "Paul/Letters/Rome.md");
  await createNoteFile(path, "To all in Rome");
  // The second call finds the folders there and must fail at the file itself, leaving the first
  // text untouched.
  await expect(createNoteFile(path, "To nobody")).rejects.toThrow("EEXIST");
  expect(await readFile(path, "utf8")).toBe("To all in Rome");
});
