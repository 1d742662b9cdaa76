/*
 * Checks that a canvas is written only over the text that its digest names, and that a refusal
 * brings back what the file says instead. The tests use real files: each gets a temporary folder
 * of its own, which also stands in for the program's folders. The last test goes another way,
 * through the last words of a closing window, where drawings are joined and not refused.
 */
import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { EMPTY_SCENE, formatScene } from "../../shared/canvas/scene";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { readCanvas, writeCanvas } from "./canvas-files";
import { writeLastWords } from "./last-words";

let path: string;

beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  path = join(folder, "Kin.excalidraw");
});

/**
 * Two pieces, as `writeCanvas` takes a list and joins it before it decodes: "second, אב" comes as
 * "sec" and "ond, אב".
 */
const bytes = (text: string) => [Buffer.from(text.slice(0, 3)), Buffer.from(text.slice(3))];
/**
 * The `index` of each element. The joined drawing is expected in this order, so "theirs" comes
 * after "mine".
 */
const places: Record<string, string> = { a: "a0", b: "a1", mine: "a2", theirs: "a3" };
const drawing = (...ids: string[]) =>
  formatScene({
    ...EMPTY_SCENE,
    elements: ids.map((id) => ({ id, index: places[id], version: 1, versionNonce: 1 })),
  });

test("a canvas is written over what it was made from, and nothing else", async () => {
  await writeFile(path, "first");
  const { digest = "" } = (await readCanvas(path)) ?? {};
  expect(await writeCanvas(path, bytes("second, אב"), digest)).toHaveProperty("digest");
  expect(await readFile(path, "utf8")).toBe("second, אב");

  // The digest is still that of "first", though the file has moved on.
  const answer = await writeCanvas(path, bytes("third"), digest);
  expect("refusal" in answer && Buffer.from(answer.refusal?.bytes ?? []).toString()).toBe(
    "second, אב",
  );
  expect(await readFile(path, "utf8")).toBe("second, אב");
});

test("a canvas that has gone is made anew only when asked for", async () => {
  // A digest claims that there was a file, so its absence is a refusal with nothing to show, and
  // no error.
  expect(await writeCanvas(path, bytes("a drawing"), "digest")).toEqual({ refusal: null });
  expect(existsSync(path)).toBe(false);
  expect(await writeCanvas(path, bytes("a drawing"), null)).toHaveProperty("digest");
  expect(await readFile(path, "utf8")).toBe("a drawing");
});

test("the last strokes of a closing window are joined with another program's by elements", async () => {
  await writeFile(path, drawing("a", "b", "theirs"));
  // The third argument holds what the window's drawing came from. "b" was in it and is gone from
  // the window's drawing, so it was deleted; "theirs" was not, so another program added it and it
  // stays.
  await writeLastWords(path, drawing("a", "mine"), [drawing("a", "b")]);
  expect(await readFile(path, "utf8")).toBe(drawing("a", "mine", "theirs"));
});
