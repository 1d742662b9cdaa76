/*
 * Tests the way of attachments into a study and back out: writing or copying them in, listing
 * them, finding the files that notes mean, and choosing files in a dialog. Most tests work on real
 * files in a temporary folder, with the study one level below it, so that anything written beside
 * the study would show. Finding and locating files also need the study to be allowed first; the
 * dialog is answered by a fake desktop.
 */
import { mkdir, readdir, readFile, utimes, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { allowStudyRoot } from "../assets/allowed-roots";
import { createFakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import {
  copyAttachmentFromPath,
  findFiles,
  listAttachments,
  locateFiles,
  pickAttachmentFiles,
  writeAttachment,
} from "./attachments";

const bytes = new TextEncoder().encode("picture");

let folder: string;
let studyPath: string;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
  studyPath = join(folder, "Study");
  await mkdir(studyPath);
});

test("attachments of one name lie beside each other, and none is replaced", async () => {
  const source = join(folder, "a.png");
  await writeFile(source, "copied");
  const req = { studyPath, relPath: "attachments/new/photo.png" };
  // All three want the same path at once. Creating fails on a name that is taken, so each call
  // moves on to the next number instead of overwriting.
  const written = await Promise.all([
    writeAttachment({ ...req, bytes }),
    writeAttachment({ ...req, bytes }),
    copyAttachmentFromPath({ ...req, sourceAbsolutePath: source }),
  ]);
  // Sorted, because it doesn't matter which call gets which number; the space in "photo 1.png"
  // sorts before the dot in "photo.png".
  expect(written.map(({ relPath }) => relPath).sort()).toEqual([
    "attachments/new/photo 1.png",
    "attachments/new/photo 2.png",
    "attachments/new/photo.png",
  ]);
  // Read through the path each call returned, which proves that every caller was told the name of
  // its own file.
  const texts = written.map(({ relPath }) => readFile(join(studyPath, relPath), "utf8"));
  expect(await Promise.all(texts)).toEqual(["picture", "picture", "copied"]);
  expect(await readFile(source, "utf8")).toBe("copied");
});

// Each row spoils one field of a request that is otherwise good. "Study 2" begins with the study's
// own name, so comparing the paths as bare text would let it through. "a/.." leads to the study
// folder itself, which is no place for a file either.
test.each([
  [{ studyPath: "" }, "studyPath is required"],
  [{ relPath: 5 }, "relPath is required"],
  [{ bytes: [1, 2] }, "bytes must be a Uint8Array"],
  [{ relPath: "/outside.png" }, "relPath must be relative"],
  [{ relPath: "../outside.png" }, "relPath escapes study root"],
  [{ relPath: "a/../../Study 2/outside.png" }, "relPath escapes study root"],
  [{ relPath: "a/.." }, "relPath escapes study root"],
])("refuses to write %j", async (wrong, message) => {
  const req = { studyPath, relPath: "a.png", bytes, ...wrong } as Parameters<
    typeof writeAttachment
  >[0];
  await expect(writeAttachment(req)).rejects.toThrow(message);
  // The path is checked before any folder is made, so a refused request leaves no trace inside the
  // study or beside it.
  expect(await readdir(folder, { recursive: true })).toEqual(["Study"]);
});

test.each([
  ["", "sourceAbsolutePath is required"],
  ["a.png", "sourceAbsolutePath must be absolute"],
  ["/there/is/no.png", "ENOENT"],
])("refuses to copy %j", async (sourceAbsolutePath, message) => {
  const copying = copyAttachmentFromPath({ studyPath, relPath: "a.png", sourceAbsolutePath });
  await expect(copying).rejects.toThrow(message);
  // A source that doesn't exist must not leave an empty "a.png" behind.
  expect(await readdir(studyPath)).toEqual([]);
});

test("lists what can be embedded, the newest first", async () => {
  await mkdir(join(studyPath, "Topics/Grace"), { recursive: true });
  await mkdir(join(studyPath, ".quillmarsh"));
  const paths = ["Topics/Grace/clip.OPUS", "clip.webm", "map.png", ".quillmarsh/a.png", "a.md"];
  // The index becomes the file's time in seconds, so later entries are newer: "map.png" has 2,
  // "clip.webm" 1 and "clip.OPUS" 0. The three after them are newer still and would head the list
  // if the hidden folder, notes or drawings counted.
  for (const [i, path] of [...paths, "map.excalidraw"].entries()) {
    await writeFile(join(studyPath, path), "12345");
    await utimes(join(studyPath, path), i, i);
  }
  const list = async (kind: Parameters<typeof listAttachments>[1]) =>
    (await listAttachments(studyPath, kind)).map(({ relPath }) => relPath);
  expect(await list("any")).toEqual(["map.png", "clip.webm", "Topics/Grace/clip.OPUS"]);
  expect(await list("video")).toEqual(["clip.webm"]);
  expect(await listAttachments(studyPath, "audio")).toEqual([
    {
      name: "clip.OPUS",
      relPath: "Topics/Grace/clip.OPUS",
      kind: "audio",
      sizeBytes: 5,
      modifiedAt: 0,
    },
  ]);
});

test("finds files of open studies alone", async () => {
  // Joined by hand, as `join` would resolve the ".." and hide what is tested. Of the four, one is
  // a file in the study, one exists but lies outside, one doesn't exist and one is a folder.
  const paths = ["Study/map.png", "Study/../key.png", "Study/gone.png", "Study"].map(
    (path) => `${folder}/${path}`,
  );
  for (const path of paths.slice(0, 2)) await writeFile(path, "");
  // The first two files exist already, but no study has been allowed yet.
  expect(await findFiles(paths)).toEqual([]);
  allowStudyRoot(studyPath);
  expect(await findFiles(paths)).toEqual(paths.slice(0, 1));
});

// A path that exists is taken as it is; otherwise a file of the same name must be the only match.
// Upper and lower case don't matter, nor whether an umlaut is one character or a letter with a
// combining mark. "scan.png" alone fits two files, while the folder in "old/b/scan.png" settles
// which one is meant.
test.each([
  ["map.png", "maps/map.png"], // as other programs embed it
  ["old/Map.PNG", "maps/map.png"],
  ["maps/map.png", "maps/map.png"],
  ["scan.png", null], // there are two
  ["old/b/scan.png", "b/scan.png"],
  ["Z\u00e4hlung.png", "maps/Za\u0308hlung.png"], // copied from a Mac
  ["gone.png", null],
])("a note that names %s means %s", async (target, file) => {
  const study = join(folder, "Vault");
  for (const path of ["maps/map.png", "maps/Za\u0308hlung.png", "a/scan.png", "b/scan.png"]) {
    await mkdir(join(study, dirname(path)), { recursive: true });
    await writeFile(join(study, path), "");
  }
  allowStudyRoot(study);
  // `file &&` passes the `null` of a row on, where `join` would throw.
  expect(await locateFiles([join(study, target)])).toEqual([file && join(study, file)]);
});

test("lets the person choose files of a kind", async () => {
  const desktop = createFakeDesktop();
  setDesktop(desktop);
  // One answer for one dialog, out of alphabetical order to show that the order of choosing is
  // kept.
  desktop.choices.push(["/Pictures/b.pdf", "/Pictures/a.pdf"]);
  expect(await pickAttachmentFiles("pdf")).toEqual([
    { name: "b.pdf", absolutePath: "/Pictures/b.pdf" },
    { name: "a.pdf", absolutePath: "/Pictures/a.pdf" },
  ]);
  // An unknown kind falls back to the dialog for any file. No answer is left for it, so nothing is
  // picked.
  expect(await pickAttachmentFiles("canvas" as "any")).toEqual([]);
  expect(desktop.dialogs).toMatchObject([
    { title: "Choose PDFs to embed", filters: [{ name: "PDF", extensions: ["pdf"] }] },
    { title: "Choose files to embed", filters: [{ name: "Attachments" }, { name: "All files" }] },
  ]);
});
