/*
 * Tries the trash and the openers on real files in a temporary folder that is renewed before each
 * test. The failures of macOS and Windows are passed in as data, so they can be judged on any
 * system. The groups that really move or open something run on Linux alone, with environment
 * variables that lead to a temporary home and to replaced programs.
 */
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { makeOpener, type Opener } from "../../test/harness/opener";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { listTrash } from "../../test/harness/trash";
import { lacksTrash, moveToTrash, openPath, revealInFolder } from "./system-files";

let folder: string;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
});

// On macOS the wording of the message decides, on Windows the code. Linux answers false whatever
// the failure is.
test.each([
  [
    "darwin",
    {
      stderr: "“a.md” couldn’t be moved to the trash because the volume “Stick” doesn’t have one.",
    },
    true,
  ],
  [
    "darwin",
    { stderr: "“a.md” couldn’t be moved to the trash because you don’t have permission." },
    false,
  ],
  ["win32", { code: 0x80004004 }, true],
  ["linux", { code: "EXDEV" }, false],
] as const)("knows a disk without a trash on %s by %o", async (platform, failure, isLacking) => {
  expect(await lacksTrash(folder, failure, platform)).toBe(isLacking);
});

// Elsewhere these would reach the person's own trash and programs.
describe.runIf(process.platform === "linux")("moveToTrash", async () => {
  // The package looks for the trash once, when it is loaded.
  const home = await makeTemporaryFolder("file");
  // Set while the tests are collected, not in a hook: moveToTrash imports the package when it is
  // called, so these values are there by then.
  vi.stubEnv("HOME", home);
  vi.stubEnv("XDG_DATA_HOME", join(home, ".local/share"));

  test("takes the very file that is named, and whole folders", async () => {
    // Read as patterns, "Acts [12].md" would match the two numbered notes, and "!Acts.md" would
    // exclude instead of name a file.
    for (const name of ["Acts [12].md", "Acts 1.md", "Acts 2.md", "!Acts.md"]) {
      await writeFile(join(folder, name), name);
    }
    await mkdir(join(folder, "Ruth/Notes"), { recursive: true });
    const deleted = ["!Acts.md", "Acts [12].md", "Ruth"].map((name) => join(folder, name));
    for (const path of deleted) await moveToTrash(path);
    expect(await readdir(folder)).toEqual(["Acts 1.md", "Acts 2.md"]);
    expect(await listTrash(home)).toEqual(deleted);
    await expect(moveToTrash(join(folder, "Acts [12].md"))).rejects.toThrow("ENOENT");
  });

  test("deletes nothing when there is no trash", async () => {
    const trash = join(home, ".local/share/Trash");
    await rm(trash, { recursive: true, force: true });
    await mkdir(dirname(trash), { recursive: true });
    // A plain file where the trash folder belongs keeps the package from storing anything there.
    await writeFile(trash, "");
    const note = join(folder, "Acts.md");
    await writeFile(note, "In the first book");
    await expect(moveToTrash(note)).rejects.toThrow();
    expect(await readFile(note, "utf8")).toBe("In the first book");
  });
});

describe.runIf(process.platform === "linux")("the system's programs", () => {
  let opener: Opener;
  let file: string;

  beforeEach(async () => {
    opener = await makeOpener();
    for (const [name, value] of Object.entries(opener.env)) vi.stubEnv(name, value);
    file = join(folder, "Psalm 23, $(ls) 100%.pdf");
    await writeFile(file, "");
  });
  // This takes back every stub, also the HOME of the group above, so that group has to stay ahead
  // of this one.
  afterEach(() => vi.unstubAllEnvs());

  const replaceCommand = (name: string, script: string) =>
    writeFile(join(dirname(opener.env.BROWSER ?? ""), name), `#!/bin/sh\n${script}\n`);

  test("open a file, whatever its name", async () => {
    await openPath(file);
    expect(await opener.opened()).toEqual([file]);
    await expect(openPath(join(folder, "gone.pdf"))).rejects.toThrow("ENOENT");
  });

  test("may be missing for a kind of file", async () => {
    // Exit code 1 makes hasOpened answer false, which each caller turns into its own message.
    for (const name of ["run-mailcap", "browser"]) await replaceCommand(name, "exit 1");
    await expect(openPath(file)).rejects.toThrow("The system has no program that opens");
    await expect(revealInFolder(file)).rejects.toThrow("The system has no file manager");
  });

  test("show a file in its folder", async () => {
    await revealInFolder(file);
    // The file manager didn't answer over D-Bus, so the folder was opened instead.
    expect(await opener.opened()).toEqual([folder]);
    // Writes one argument per line and ends with 0, which counts as an answer from the file
    // manager.
    await replaceCommand("dbus-send", `printf '%s\\n' "$@" > "${folder}/asked"`);
    await revealInFolder(file);
    const asked = await readFile(join(folder, "asked"), "utf8");
    const [, address = ""] = /^array:string:(.+)$/m.exec(asked) ?? [];
    expect(address).not.toContain(","); // it would begin another file
    expect(decodeURIComponent(address)).toBe(`file://${file}`);
  });
});
