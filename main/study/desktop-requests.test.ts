/*
 * Checks what is asked of the desktop when a person picks a folder, saves bytes or opens a file. A
 * fake desktop takes the place of the real one: a test puts answers into `choices`, runs a
 * request, and then reads what the fake has noted as shown, opened or revealed. The files
 * themselves are real and lie in a temporary folder, which counts as a study only in tests that
 * call `allowStudyRoot`.
 */
import { readdir, readFile, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { SaveBytesRequest } from "../../shared/study";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { allowStudyRoot } from "../assets/allowed-roots";
import { createFakeDesktop, type FakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { openInDefaultApp, pickFolder, saveBytesDialog } from "./desktop-requests";

const bytes = new TextEncoder().encode("slides");
let desktop: FakeDesktop;
let folder: string;

beforeEach(async () => {
  desktop = createFakeDesktop();
  setDesktop(desktop);
  folder = await makeTemporaryFolder();
});

test("asks for a study's folder", async () => {
  // One answer for each dialog, in order; `null` is a person who cancels.
  desktop.choices = [folder, null];
  expect([await pickFolder(), await pickFolder(true)]).toEqual([folder, null]);
  expect(desktop.dialogs).toEqual([
    { title: "Choose a folder for your study", proposedName: "" },
    {
      title: "Choose an empty folder, or make one: it becomes your study",
      proposedName: "My study",
    },
  ]);
});

test("saves where the person says, and nowhere when they cancel", async () => {
  const path = join(folder, "Ruth.pptx");
  // Longer than "slides", so an end of the old text would show if the new bytes were just laid
  // over it.
  await writeFile(path, "an older and longer text");
  desktop.choices = [path, null];
  expect(await saveBytesDialog({ bytes, defaultFileName: "Ruth.pptx" })).toBe(path);
  expect(await saveBytesDialog({ bytes, defaultFileName: "Job.pptx" })).toBeNull();
  expect(desktop.dialogs[0]).toEqual({
    title: "Save",
    defaultFileName: "Ruth.pptx",
    filters: [],
  });
  expect(await readFile(path, "utf8")).toBe("slides");
  // Neither a helper file of the atomic write nor the cancelled "Job.pptx" may be left here.
  expect(await readdir(folder)).toEqual(["Ruth.pptx"]);
});

test.each([
  ["no bytes", { bytes: [1], defaultFileName: "a" }, "bytes must be a Uint8Array"],
  ["no name", { bytes }, "defaultFileName is required"],
  ["an empty name", { bytes, defaultFileName: "" }, "defaultFileName is required"],
])("shows no dialog for %s", async (_what, request, message) => {
  // The cast lets through what the types forbid, as a page could send it. The checks come before
  // the dialog, so nobody chooses a place in vain.
  await expect(saveBytesDialog(request as SaveBytesRequest)).rejects.toThrow(message);
  expect(desktop.dialogs).toEqual([]);
});

test("opens only files of an open study", async () => {
  allowStudyRoot(folder);
  const file = join(folder, "map.pdf");
  await writeFile(file, "");
  await openInDefaultApp(file);
  // Outside any study, not absolute, and beside the study: `join` resolves the "..", so the last
  // one names a file in the parent folder.
  for (const path of ["/etc/passwd", "map.pdf", join(folder, "../map.pdf")]) {
    await expect(openInDefaultApp(path)).rejects.toThrow(
      "Refusing to open path outside an allowed study root",
    );
  }
  expect(desktop.openedPaths).toEqual([file]);
});

test("opens what is there to read, see or hear, and only shows what may be a program", async () => {
  allowStudyRoot(folder);
  // The first four are opened, the other three only shown. "Talk.MP3" passes because the extension
  // is put in lower case first, and "Kin" fails because it has none.
  const names = ["Ruth.md", "Map.excalidraw", "Talk.MP3", "List.docx", "Kin.exe", "run.sh", "Kin"];
  const paths = names.map((name) => join(folder, name));
  for (const path of paths) await writeFile(path, "");
  for (const path of paths) await openInDefaultApp(path);
  expect([desktop.openedPaths, desktop.revealed]).toEqual([paths.slice(0, 4), paths.slice(4)]);
  // The file is looked up before its kind is judged, so one that is gone is an error even where it
  // would only have been shown.
  await expect(openInDefaultApp(join(folder, "gone.exe"))).rejects.toThrow("no longer there");
});

// Windows ordinarily lets only some accounts make symbolic links to files.
test.skipIf(process.platform === "win32")("a link to a program is no document", async () => {
  allowStudyRoot(folder);
  const [program, link] = [join(folder, "run.sh"), join(folder, "Handout.pdf")];
  await writeFile(program, "");
  await symlink(program, link);
  await openInDefaultApp(link);
  // Both names have to be a document's. "Handout.pdf" is, but "run.sh" behind it isn't, so the
  // link is shown, under its own path and not the program's.
  expect([desktop.openedPaths, desktop.revealed]).toEqual([[], [link]]);
});
