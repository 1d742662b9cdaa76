/*
 * Checks that an earlier text of a note can be fetched back, once through `window.api` across a
 * restart and once through the recovery panel with two panes open. In both tests "first draft" is
 * saved, replaced by something spoilt and restored. The first spoils the file from outside while
 * the program is closed, the second by typing in the program.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startProgram } from "../harness/program";
import { openInTwoPanes } from "../harness/two-panes";

/** Longer than the study's watcher takes to tell of a change. */
const QUIET_MS = 1000;

test("fetches back the text of an open study's note, also after a restart", async () => {
  const first = await startProgram();
  const study = join(first.folders.documents, "Ruth");
  // Ten characters times 13 make 130, but in UTF-8 they take 234 bytes, 237 with the ending. Many
  // file systems allow 255 bytes for a name, so little could be added to this one.
  const note = join(study, "שיעורים", `${"מגילת רות ".repeat(13)}.md`);
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await mkdir(join(study, "שיעורים"));
  // This goes through the program, which can keep a snapshot of it. The later `writeFile` goes
  // past the program.
  await first.page.evaluate((note) => window.api.study.writeFile(note, "first draft"), note);
  expect(await first.closeWindow()).toBe(0);
  await writeFile(note, "spoilt by another program");

  const { page } = await startProgram({ folders: first.folders });
  // The handle points to the live array in the page, so `jsonValue` later sees paths that were
  // pushed after this call.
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

  // A second message would come late, so counting at once could miss it.
  await sleep(QUIET_MS);
  expect(await told.jsonValue()).toEqual([note]); // once, though the watcher saw it too
});

test("an earlier text comes back in all panes, can be undone, and nothing typed before is lost", async () => {
  const { page, folders } = await startProgram();
  const { study, left, right, readNote } = await openInTwoPanes(page, folders.documents, "x");
  await left.click();
  await page.keyboard.press("Control+a");
  await page.keyboard.insertText("first draft"); // whole, or a slow machine saves a part of it first
  await expect.poll(readNote).toBe("first draft");
  await page.keyboard.press("Control+a");
  await page.keyboard.type("spoilt"); // and not saved yet

  await page.keyboard.press("Control+,");
  await page.getByRole("button", { name: "Files & Folders" }).click();
  await page.getByRole("button", { name: "Open recovery panel…" }).click();
  const browser = page.getByRole("dialog", { name: "Recover snapshots" });
  // Below the draft stands what it has replaced.
  await browser.getByRole("button", { name: "Save as new…" }).first().click();
  await page.getByLabel("New filename").fill("Kept");
  await page.keyboard.press("Enter");
  await page.getByText("Saved as Kept.md").waitFor();
  expect(await readFile(join(study, "Kept.md"), "utf8")).toBe("first draft");

  await browser.getByRole("button", { name: "Restore", exact: true }).first().click();
  await page.keyboard.press("Enter");
  await page.getByText("Restored Ruth.md").waitFor();
  // The unsaved word was never in the file before, so restoring must have kept it first.
  await browser.getByText("spoilt").waitFor(); // among the snapshots now
  for (const editor of [left, right])
    await expect.poll(() => editor.textContent()).toBe("first draft");

  // Escape closes one layer at a time, the panel before the settings under it. Each must be gone
  // before the next key.
  for (const name of ["Recover snapshots", "Settings"]) {
    const layer = page.getByRole("dialog", { name });
    await page.keyboard.press("Escape");
    await layer.waitFor({ state: "detached" });
  }
  await left.click();
  // The restored text counts as one step of the editor's history, so a single undo gives "spoilt"
  // again, and that is saved.
  await page.keyboard.press("Control+z");
  await expect.poll(readNote).toBe("spoilt");
});
