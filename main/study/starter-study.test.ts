/*
 * Runs `createStarterStudy` on small made-up resources and looks at what then lies in the
 * documents folder. Before each test the app's folders are pointed at a new temporary folder where
 * neither `resources` nor `documents` exists yet, so each test adds the source files that it needs
 * with `addFile`.
 */
import { chmod, mkdir, readdir, readFile, rm, stat, symlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { createStarterStudy } from "./starter-study";

let resources: string;
let documents: string;

beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  resources = join(folder, "resources");
  documents = join(folder, "ann", "Documents");
  setAppFolders({ userData: folder, documents, resources });
});

async function addFile(path: string): Promise<string> {
  const file = join(resources, "starter-study", path);
  await mkdir(dirname(file), { recursive: true });
  // The file's text is its own relative path.
  await writeFile(file, path);
  return file;
}

test("brings every file along, to be changed at will", async () => {
  // The source is read-only here, and the check of the mode below proves that its copy isn't.
  await chmod(await addFile("Start Here.md"), 0o444);
  await addFile("Topics/Grace/Grace.md");
  const hidden = await addFile(".quillmarsh/file-order.json");
  // A directory entry for a link is neither a file nor a folder, so the copy passes over it.
  await symlink(hidden, join(resources, "starter-study", "link.md"), "junction");

  const { rootPath, startFilePath } = await createStarterStudy();
  expect(rootPath).toBe(join(documents, "Quillmarsh Starter Study"));
  expect(startFilePath).toBe(join(rootPath, "Start Here.md"));
  expect((await readdir(rootPath, { recursive: true })).sort()).toEqual(
    [
      ".quillmarsh",
      join(".quillmarsh", "file-order.json"),
      "Start Here.md",
      "Topics",
      join("Topics", "Grace"),
      join("Topics", "Grace", "Grace.md"),
    ].sort(),
  );
  // 0o200 is the owner's right to write, which 0o444 lacks.
  expect((await stat(startFilePath)).mode & 0o200).not.toBe(0);
  await writeFile(startFilePath, "mine");

  const second = await createStarterStudy();
  expect(second.rootPath).toBe(join(documents, "Quillmarsh Starter Study 1"));
  expect(await readFile(startFilePath, "utf8")).toBe("mine");
});

test("leaves nothing behind when it fails", async () => {
  await expect(createStarterStudy()).rejects.toThrow(
    "Starter study files were not found in the app resources.",
  );
  // The source is looked for before the documents folder is made, so not even that exists.
  await expect(readdir(documents)).rejects.toThrow("ENOENT");

  // This leaves the source folder without its start file. `Grace.md` is copied, the look at the
  // start file fails, and the new study folder is removed again.
  await rm(await addFile("Start Here.md"));
  await addFile("Grace.md");
  await expect(createStarterStudy()).rejects.toThrow("ENOENT");
  expect(await readdir(documents)).toEqual([]);
});
