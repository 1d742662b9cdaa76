import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { turnsSettled } from "./turns";
import { finishCuts, recordCut, recordLongWrite } from "./unfinished-cuts";

test.each([
  ["torn", "NEW new old OLD", "NEW new text"],
  ["not begun", "old old old OLD", "NEW new text"],
  ["written to since", "NEW new old old", "NEW new old old"],
])("a long text whose write was %s", async (_name, found, text) => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  const path = join(folder, "Tent.excalidraw");
  await recordLongWrite(path, Buffer.from("NEW new text"), Buffer.from("old old old OLD"));
  await writeFile(path, found);
  finishCuts();
  await turnsSettled();
  expect(await readFile(path, "utf8")).toBe(text);
  expect(await readdir(join(folder, "unfinished-cuts"))).toEqual([]);
});

test("at the next start only a note that says just what the crash left is cut", async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const [left, changed, away] = ["left.md", "changed.md", "away.md"].map((name) =>
    join(folder, name),
  ) as [string, string, string];
  const [text, oldEnd] = [Buffer.from("Ruth — רות"), Buffer.from(" and Naomi")];
  for (const path of [left, changed, away]) await recordCut(path, text, oldEnd);
  await writeFile(left, Buffer.concat([text, oldEnd]));
  await writeFile(changed, "Ruth — רות and Boaz");
  const start = async () => {
    finishCuts();
    await turnsSettled();
    return readdir(join(folder, "unfinished-cuts"));
  };

  expect(await start()).toHaveLength(1);
  expect(await readFile(left, "utf8")).toBe("Ruth — רות");
  expect(await readFile(changed, "utf8")).toBe("Ruth — רות and Boaz");

  await writeFile(away, Buffer.concat([text, oldEnd])); // its disk is back
  expect(await start()).toEqual([]);
  expect(await readFile(away, "utf8")).toBe("Ruth — רות");
  warn.mockRestore();
});
