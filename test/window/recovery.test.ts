import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startProgram } from "../harness/program";

/** Longer than the study's watcher takes to tell of a change. */
const QUIET_MS = 1000;

test("fetches back the text of an open study's note, also after a restart", async () => {
  const first = await startProgram();
  const study = join(first.folders.documents, "Ruth");
  const note = join(study, "שיעורים", `${"מגילת רות ".repeat(13)}.md`);
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await mkdir(join(study, "שיעורים"));
  await first.page.evaluate((note) => window.api.study.writeFile(note, "first draft"), note);
  expect(await first.closeWindow()).toBe(0);
  await writeFile(note, "spoilt by another program");

  const { page } = await startProgram({ folders: first.folders });
  const told = await page.evaluateHandle(async (study) => {
    const told: string[] = [];
    window.api.study.onFileContentChanged((path) => told.push(path));
    await window.api.study.watch(study);
    return told;
  }, study);
  const result = await page.evaluate(async (study) => {
    const { recovery } = window.api;
    const [file] = await recovery.listFilesWithSnapshots(study);
    const path = file?.relativePath ?? "";
    const [snapshot] = await recovery.listForFile(study, path);
    return recovery.restore(study, path, snapshot?.ts ?? "");
  }, study);
  expect(result).toEqual({ ok: true });
  expect(await readFile(note, "utf-8")).toBe("first draft");

  await sleep(QUIET_MS);
  expect(await told.jsonValue()).toEqual([note]); // once, though the watcher saw it too
});
