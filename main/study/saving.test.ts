/*
 * Checks on real files that a save never silently loses what another program wrote. Direct file
 * calls play that program, before a save, during it or just behind it, while `writeFile`,
 * `reviseText` and `lookAtFile` play the app. Each test starts with a new folder and a note that
 * says "one\ntwo", the text most origins refer to. Only the snapshots are mocked, so that calls
 * for recovery can be counted.
 */
import { appendFileSync, renameSync, writeFileSync } from "node:fs";
import { mkdir, open, readFile, rm, stat, writeFile as write } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { nameText } from "../../shared/saves";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { reviseText } from "../notes/note-text";
import { takeSnapshot } from "../recovery/snapshots";
import { writeFile } from "./note-files";
import { lookAtFile } from "./saving";

// A test here that renames a note would need `followMovedNotes` too, which moving an entry calls.
vi.mock("../recovery/snapshots", () => ({
  notifyWrite: vi.fn(),
  takeSnapshot: vi.fn(async () => ""),
}));

let folder: string;
let note: string;
const readNote = (path = note) => readFile(path, "utf8");

beforeEach(async () => {
  vi.mocked(takeSnapshot).mockClear();
  folder = join(await makeTemporaryFolder(), "Sermons");
  note = join(folder, "Ruth.md");
  await mkdir(folder);
  await write(note, "one\ntwo");
});

test("a save replaces the text that it was made from, and nothing else", async () => {
  expect(await writeFile(note, "one\n2", { texts: ["one\ntwo"] })).toBeUndefined();
  expect(await readNote()).toBe("one\n2");

  await write(note, "another program's");
  // An origin may give the known text itself or its `nameText`; both must be refused once the file
  // says something else.
  for (const known of ["one\n2", nameText("one\n2")]) {
    expect(await writeFile(note, "one\n3", { texts: [known] })).toEqual({
      found: "another program's",
      isOwn: false,
    });
  }
  expect(await readNote()).toBe("another program's");
  const known = nameText("another program's");
  expect(await writeFile(note, "one\n3", { texts: [known] })).toBeUndefined();
});

test.skipIf(process.platform === "win32")(
  "no text goes into a file that another program is just replacing",
  async () => {
    const newFile = `${note}.new`;
    await write(newFile, "one\n2");
    await reviseText(note, (before) => {
      // The swap comes after the old text was read and before the new one is written. The result
      // holds "2", so the callback was asked again with the new file's text.
      if (before === "one\ntwo") renameSync(newFile, note);
      return `${before}\nthree`;
    });
    expect(await readNote()).toBe("one\n2\nthree");
  },
);

test("what another program adds at the moment of a save stays", async () => {
  await reviseText(note, (before) => {
    if (before === "one\ntwo") appendFileSync(note, "\nthree");
    return `zero\n${before}`;
  });
  expect(await readNote()).toBe("zero\none\ntwo\nthree");
});

/** Has another program act when the next save has written its text, and not yet cut the old one. */
async function actBehindSave(act: () => void): Promise<void> {
  // The class of file handles isn't exported, so an opened file lends its prototype. A spy there
  // also catches the handle that the save opens for itself.
  const file = await open(note);
  const handle = Object.getPrototypeOf(file);
  await file.close();
  const { write: writeOwn } = handle;
  vi.spyOn(handle, "write").mockImplementationOnce(async function (this: unknown, ...values) {
    const answer = await writeOwn.apply(this, values);
    // `act` must be synchronous: its change is then on disk before the save learns that its write
    // is done.
    act();
    return answer;
  });
}

test("a line that another program adds just behind a save stays", async () => {
  // The save writes 13 bytes over 7, so the added line starts at byte 13. Cutting the file to the
  // length of the saved text would drop it.
  await actBehindSave(() => appendFileSync(note, "\nMilk"));
  await writeFile(note, "one\ntwo and 3", { texts: ["one\ntwo"] });
  expect(await readNote()).toBe("one\ntwo and 3\nMilk");
  expect(await lookAtFile(note)).toMatchObject({ isOwn: false }); // so the window joins it
});

test.each([
  ["longer", "another program's text"],
  ["shorter", "theirs"],
])(
  "a %s text that another program writes just behind a save stays whole",
  async (_what, theirs) => {
    // The text being saved has 11 bytes. A cut to that length would leave "another pro" of the
    // longer text, and pad the shorter one with five zero bytes.
    await actBehindSave(() => writeFileSync(note, theirs));
    const found: string[] = [];
    await reviseText(note, (before) => {
      found.push(before);
      // `null` on the second call leaves the file as it is.
      return found.length === 1 ? "one\n2 and 3" : null;
    });
    expect(await readNote()).toBe(theirs);
    expect(found).toEqual(["one\ntwo", theirs]);
  },
);

test("what a person has saved and another program writes over is kept for recovery, once", async () => {
  await writeFile(note, "one\ntwo\nmine", { texts: ["one\ntwo"] });
  await write(note, "zero\none\ntwo\nmine");
  await lookAtFile(note);
  expect(takeSnapshot).not.toHaveBeenCalled(); // it all stands there

  await write(note, "one\n");
  await lookAtFile(note);
  // "mine" is still missing, but the same lost text must not be kept a second time.
  await write(note, "one\ntwo");
  await lookAtFile(note);
  // The look may answer before the snapshot is asked for.
  await vi.waitFor(() => expect(takeSnapshot).toHaveBeenCalled());
  expect(vi.mocked(takeSnapshot).mock.calls).toEqual([[folder, "Ruth.md", "one\ntwo\nmine"]]);
});

test("a text that the file says already is not written again", async () => {
  const { mtimeNs } = await stat(note, { bigint: true });
  // The origin doesn't match, yet this is no conflict, as the file already has the wanted text.
  expect(await writeFile(note, "one\ntwo", { texts: ["older"] })).toBeUndefined();
  expect((await stat(note, { bigint: true })).mtimeNs).toBe(mtimeNs);
});

test("a file that has gone is only made anew when asked, with its folder", async () => {
  await rm(folder, { recursive: true });
  expect(await writeFile(note, "new", { texts: ["one\ntwo"] })).toEqual({
    found: null,
    isOwn: false,
  });
  await expect(stat(note)).rejects.toThrow("ENOENT");
  // `null` among the texts accepts that there is no file.
  expect(await writeFile(note, "new", { texts: ["one\ntwo", null] })).toBeUndefined();
  expect(await readNote()).toBe("new");
});

test("a look at a file tells its own text from another program's", async () => {
  await writeFile(note, "ours");
  expect(await lookAtFile(note)).toEqual({ found: "ours", isOwn: true });
  await write(note, "ours and theirs");
  expect(await lookAtFile(note)).toEqual({ found: "ours and theirs", isOwn: false });
  await rm(note);
  expect(await lookAtFile(note)).toEqual({ found: null, isOwn: false });
});

test("a file that ends within a character is still being written, or can't be saved", async () => {
  // This cuts the last letter's second byte; the found text leaves out the half that remains.
  await write(note, Buffer.from("one\nרות").subarray(0, -1));
  const begun = { found: "one\nרו", isOwn: false };
  expect(await lookAtFile(note)).toEqual(begun);
  expect(await writeFile(note, "mine", { texts: ["one\ntwo"] })).toEqual(begun);
  // Even an origin that matches the readable part doesn't let the save replace the broken
  // character.
  await expect(writeFile(note, "mine", { texts: [begun.found] })).rejects.toThrow("not UTF-8");
});
