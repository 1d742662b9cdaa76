import { spawn, spawnSync } from "node:child_process";
import {
  link,
  mkdir,
  readdir,
  readFile as readFromDisk,
  rename,
  rm,
  stat,
  writeFile as write,
} from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { allowStudyRoot } from "../assets/allowed-roots";
import { createFakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { notifyWrite } from "../recovery/snapshots";
import {
  createFolder,
  createNote,
  createNoteAtPath,
  createNoteSeeded,
  deleteFile,
  duplicateFile,
  readFile,
  readFiles,
  renameFile,
  writeFile,
} from "./note-files";

vi.mock("../recovery/snapshots", () => ({ notifyWrite: vi.fn(), followMovedNotes: vi.fn() }));

vi.mock("node:fs", async (load) => {
  const fs = await load<typeof import("node:fs")>();
  const readFile = (path: string, done: (error: Error | null, content?: Buffer) => void) => {
    if (!path.endsWith("in iCloud.md")) return fs.readFile(path, done);
    const code = "Unknown system error -11"; // as Node.js has it on a Mac
    done(Object.assign(new Error(`${code}: ${code}, read`), { code }));
  };
  return { ...fs, readFile };
});

let study: string;
const at = (path: string) => join(study, path);

beforeEach(async () => {
  vi.clearAllMocks();
  study = await makeTemporaryFolder();
});

test("leaves the last of many overlapping saves whole, and lets nobody read a part", async () => {
  const texts = Array.from({ length: 40 }, (_, i) => String(i % 10).repeat(1_000_000 - i * 20_000));
  const note = at("Ruth.md");
  await writeFile(note, texts[0] ?? "");
  const { birthtimeMs } = await stat(note);

  const saves = texts.map((text) => writeFile(note, text));
  const reads = texts.flatMap(() => [readFile(note), duplicateFile(note).then(readFile)]);
  const isWhole = (text: string) => texts.includes(text);
  expect((await Promise.all(reads)).every(isWhole)).toBe(true);
  await Promise.all(saves);
  expect((await readFile(note)) === texts.at(-1)).toBe(true);
  expect((await stat(note)).birthtimeMs).toBe(birthtimeMs);
});

test.skipIf(process.platform === "win32")(
  "keeps the old text when the disk has no room for the new one",
  async () => {
    const note = at("Ruth.md");
    await write(note, "the old text ".repeat(2000));
    // A process that may write no file beyond 64 KB meets the same failure as one on a full disk.
    const script = at("save.ts");
    await write(
      script,
      `import { createText, writeText } from ${JSON.stringify(join(import.meta.dirname, "../notes/note-text"))};
    const [path, text] = [process.argv[2], "new ".repeat(100_000)];
    for (const writing of [() => writeText(path, text), () => createText(path + ".new", text)]) {
      console.log((await writing().catch((error) => error)).code);
    }`,
    );
    const command = 'ulimit -f 64; exec "$@"';
    const args = [process.execPath, "scripts/run.mjs", script, note];
    const { stdout, stderr } = spawnSync("bash", ["-c", command, "bash", ...args], {
      encoding: "utf8",
    });
    expect(stdout, stderr).toBe("EFBIG\nEFBIG\n");
    expect(await readFromDisk(note, "utf8")).toBe("the old text ".repeat(2000));
    expect(await readdir(study)).toEqual(["Ruth.md", "save.ts"]); // and makes no half note
  },
);

test.skipIf(process.platform === "win32")(
  "a save passes by the notes that a cloud's folder still fetches",
  async () => {
    const notes = Array.from({ length: 20 }, (_, i) => at(`${i}.md`));
    spawnSync("mkfifo", notes); // such a pipe keeps whoever reads it waiting, and a thread with them
    const reading = readFiles(notes);
    const saving = writeFile(at("Ruth.md"), "Gleaning").then(() => "saved");
    const outcome = await Promise.race([saving, sleep(5000, "waits")]);
    spawn("sh", ["-c", 'for note; do echo "Here" > "$note"; done', "sh", ...notes]);
    expect(await reading).toEqual(notes.map((path) => ({ path, content: "Here\n" })));
    expect(outcome).toBe("saved");
  },
);

test("offers each saved text and what it replaces for recovery, under the note's path in the study", async () => {
  await mkdir(at(".quillmarsh"));
  await mkdir(at("Sermons"));
  await writeFile(at("Sermons/Ruth.md"), "Text");
  expect(notifyWrite).toHaveBeenLastCalledWith(study, "Sermons/Ruth.md", "Text", "");
  await writeFile(at("Sermons/Ruth.md"), "oops", { texts: ["Text"] });
  expect(notifyWrite).toHaveBeenLastCalledWith(study, "Sermons/Ruth.md", "oops", "Text");
  await expect(writeFile(at("missing/Ruth.md"), "Text")).rejects.toThrow("ENOENT");
  expect(notifyWrite).toHaveBeenCalledTimes(2);
});

test("neither reads nor changes a note that is not UTF-8", async () => {
  const latin1 = Buffer.from("caf\xe9", "latin1");
  await write(at("old.md"), latin1);
  const refusal = '"old.md" is not UTF-8 text';
  await expect(readFile(at("old.md"))).rejects.toThrow(refusal);
  await expect(writeFile(at("old.md"), "new")).rejects.toThrow(refusal);
  expect(await readFromDisk(at("old.md"))).toEqual(latin1);
});

test("says of a note that iCloud can't fetch what it is", async () => {
  await expect(readFile(at("Ruth in iCloud.md"))).rejects.toThrow(
    "iCloud can't fetch “Ruth in iCloud.md” now.",
  );
});

test("reads many notes in their order, and says which it could not read", async () => {
  const paths = Array.from({ length: 300 }, (_, i) => at(`${i}.md`));
  for (const path of paths) await write(path, `Text of ${path}`);
  const answers = await readFiles([7, "", at("missing.md"), study, ...paths]);
  expect(answers.slice(0, 4)).toEqual([
    { path: "7", content: null },
    { path: "", content: null },
    { path: at("missing.md"), content: null },
    { path: study, content: null },
  ]);
  expect(answers.slice(4)).toEqual(paths.map((path) => ({ path, content: `Text of ${path}` })));
});

test("a byte-order mark stays in the file, and is no part of the text", async () => {
  await write(at("Ruth.md"), "\uFEFF---\ntitle: Ruth\n---\n");
  const text = await readFile(at("Ruth.md"));
  expect(text).toBe("---\ntitle: Ruth\n---\n");
  await writeFile(at("Ruth.md"), `${text}One`, { texts: [text] });
  expect(await readFromDisk(at("Ruth.md"), "utf8")).toBe(`\uFEFF${text}One`);
});

test("names new notes and folders, and makes what is missing above a note", async () => {
  await mkdir(at(".quillmarsh"));
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 23, 59), toFake: ["Date"] });
  try {
    const notes = await Promise.all([createNote(at("New/Deep")), createNote(at("New/Deep"))]);
    expect(notes.sort()).toEqual([
      at("New/Deep/March 5, 2026 1.md"),
      at("New/Deep/March 5, 2026.md"),
    ]);
  } finally {
    vi.useRealTimers();
  }
  expect(await createNoteSeeded(study, "John 3:16/17", "For God")).toBe(at("John 31617.md"));
  expect(await readFile(at("John 31617.md"))).toBe("For God");
  expect(await createNoteSeeded(study, "?. .", "")).toBe(at("Untitled.md"));
  expect(await createNoteSeeded(study, ".Untitled", "")).toBe(at("Untitled 1.md"));

  expect(await createNoteAtPath(at("Maps/Exodus.excalidraw"))).toBe(at("Maps/Exodus.excalidraw"));
  expect(await createNoteAtPath(at("Maps/Exodus.excalidraw"))).toBe(at("Maps/Exodus 1.excalidraw"));
  await expect(createNoteAtPath(at("None/.a.md"))).rejects.toThrow("Name cannot start with a dot");
  const below = createNoteAtPath(at("John 31617.md/a.md"));
  await expect(below).rejects.toThrow("“John 31617.md” is a file, so no note can be made in it.");

  expect(await createFolder(study)).toBe(at("Untitled"));
  expect(await createFolder(study)).toBe(at("Untitled 1"));
  await expect(createFolder(at("None"))).rejects.toThrow("ENOENT");
  expect(await readdir(study)).not.toContain("None");
});

test("makes a folder in a study that was opened just now, and none for one with another name by now", async () => {
  allowStudyRoot(at("Ruth"));
  await mkdir(at("Ruth"));
  expect(await createNoteSeeded(at("Ruth/People"), "Boaz", "")).toBe(at("Ruth/People/Boaz.md"));
  await rename(at("Ruth"), at("Naomi"));
  await expect(createNote(at("Ruth/Places"))).rejects.toThrow("This study’s folder has gone.");
  expect(await readdir(study)).toEqual(["Naomi"]);
});

test.skipIf(process.platform === "win32")(
  "makes the folders on the way also where no study was opened, and notes whose names only Windows refuses",
  async () => {
    const folder = join(await makeTemporaryFolder(), "New/Deep");
    expect(await createNoteSeeded(folder, "Con", "")).toBe(join(folder, "Con.md"));
    expect(await renameFile(join(folder, "Con.md"), "Aux")).toBe(join(folder, "Aux.md"));
  },
);

test("makes no second note of one name, whose accents a Mac has stored in another way", async () => {
  const [whole, inPieces] = ["\u00c9lie", "E\u0301lie"];
  await write(at(`${inPieces}.md`), "Text");
  expect(await createNoteSeeded(study, whole, "")).toBe(at(`${whole} 1.md`));
  await mkdir(at(".quillmarsh"));
  await mkdir(at(inPieces));
  expect(await createNoteAtPath(at(`${whole}/Ahab.md`))).toBe(at(`${inPieces}/Ahab.md`));
  await write(at("Ruth.md"), "");
  await expect(renameFile(at("Ruth.md"), whole)).rejects.toThrow("already exists");
  expect(await renameFile(at(`${inPieces}.md`), whole)).toBe(at(`${whole}.md`));
});

test("numbers a copy from 1 and copies no folder", async () => {
  await write(at("Note 1.md"), "Text");
  expect(await duplicateFile(at("Note 1.md"))).toBe(at("Note 1 1.md"));
  expect(await readFile(at("Note 1 1.md"))).toBe("Text");
  await mkdir(at("Sermons"));
  await expect(duplicateFile(at("Sermons"))).rejects.toThrow();
  await expect(duplicateFile(at("missing.md"))).rejects.toThrow("ENOENT");
  expect((await readdir(study)).sort()).toEqual(["Note 1 1.md", "Note 1.md", "Sermons"]);
});

test.each([
  ["Old.md", " Notes ", "Notes.md"],
  ["Old.md", "Other.MD", "Other.MD"],
  ["Old.md", "Other.txt", "Other.txt.md"],
  ["Acts 2.1", "Romans", "Romans.1"],
  ["Old.md", "Old", "Old.md"],
  ["Old.md", "愛".repeat(90), `${"愛".repeat(84)}.md`],
])("renames %j to %j as %j", async (oldName, typed, newName) => {
  await write(at(oldName), "Text");
  expect(await renameFile(at(oldName), typed)).toBe(at(newName));
  expect(await readdir(study)).toEqual([newName]);
});

test("renames a note once more for a window that knows only its first name", async () => {
  await write(at("Ruth.md"), "Text");
  await Promise.all(["Namoi", "Naomi"].map((name) => renameFile(at("Ruth.md"), name)));
  expect(await readdir(study)).toEqual(["Naomi.md"]);
  await rm(at("Naomi.md"));
  await expect(renameFile(at("Ruth.md"), "Boaz")).rejects.toThrow("ENOENT");
});

test.each([
  ["  ", "Name cannot be empty"],
  [".Notes", "Name cannot start with a dot"],
  ["Notes/2026", "Name contains invalid characters"],
  ["Taken", "A file with that name already exists"],
])("refuses the new name %j", async (typed, message) => {
  await write(at("Old.md"), "old");
  await write(at("Taken.md"), "taken");
  await expect(renameFile(at("Old.md"), typed)).rejects.toThrow(message);
  expect([await readFile(at("Old.md")), await readFile(at("Taken.md"))]).toEqual(["old", "taken"]);
});

test.skipIf(process.platform !== "linux")(
  "where the disk ignores the case of letters, a note can take another",
  async () => {
    await write(at("grace.md"), "Text");
    // A second name of the file stands in for such a disk, which finds it under both.
    await link(at("grace.md"), at("Grace.md"));
    await link(at("grace.md"), at("Mercy.md"));
    expect(await renameFile(at("grace.md"), "Grace")).toBe(at("Grace.md"));
    await expect(renameFile(at("grace.md"), "Mercy")).rejects.toThrow("already exists");
    await write(at("GRACE.md"), "another note");
    await expect(renameFile(at("grace.md"), "GRACE")).rejects.toThrow("already exists");
  },
);

test("moves a folder to the trash with the last save below it, or not at all", async () => {
  const desktop = createFakeDesktop();
  setDesktop(desktop);
  const text = "Text".repeat(1_000_000);
  let trashedText = "";
  desktop.moveToTrash = async (path) => {
    trashedText = await readFromDisk(join(path, "Ruth.md"), "utf8");
  };
  await mkdir(at("Sermons"));
  await Promise.all([writeFile(at("Sermons/Ruth.md"), text), deleteFile(at("Sermons"))]);
  expect(trashedText === text).toBe(true);

  desktop.moveToTrash = () => Promise.reject(new Error("The trash is full"));
  await expect(deleteFile(at("Sermons"))).rejects.toThrow("The trash is full");
  expect(await readdir(at("Sermons"))).toEqual(["Ruth.md"]);
});
