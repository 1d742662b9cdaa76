/*
 * Makes notes from the templates in the dialog, then checks the files and what the window shows of
 * them. The first test types at once after a note is made, so the place of the word in the file
 * tells where the caret stood. The second walks through DEFAULT_TEMPLATES in one study and
 * compares each note's front matter with the sidebar.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { DEFAULT_TEMPLATES } from "../../renderer/templates/default-templates";
import { todayIso } from "../../renderer/templates/templates";
import { parseFrontmatter } from "../../shared/front-matter";
import { openStudy } from "../harness/study";

/** The machine may be busy. */
const PATIENTLY = { timeout: 20_000 };

test("one goes on writing where the new note waits for words", async () => {
  const { page, study } = await openStudy({});
  await page.getByRole("button", { name: "Show sidebar" }).waitFor();
  const dialog = page.getByRole("dialog", { name: "New note from template" });
  // The last column shows where the word must land: in a character study, in the first of two list
  // items, with the second still empty.
  for (const [name, heading, file, text] of [
    ["Blank note", "Untitled", "Untitled.md", "\n# Untitled\n\nBoaz"],
    ["Character study", "David", "David.md", "\n\n- Boaz\n- \n"],
    ["Lectio Divina", "Matthew", "Matthew 6-9-13 — Lectio.md", "only that.*\n\nBoaz\n\n#"],
  ] as const) {
    await page.keyboard.press("Control+Shift+N");
    await dialog.getByRole("button", { name }).click();
    await page.keyboard.press("Enter");
    await dialog.waitFor({ state: "detached" });
    // The previous note's editor may still have the focus, so the heading must match too before
    // anything is typed.
    await page.locator(".cm-content:focus", { hasText: heading }).waitFor();
    await page.keyboard.type("Boaz");
    await expect.poll(() => readFile(join(study, file), "utf8"), PATIENTLY).toContain(text);
  }
});

test("each template makes a note whose properties and references can be used", async () => {
  const { page, study } = await openStudy({});
  await page.setViewportSize({ width: 1280, height: 820 });
  await page.getByRole("button", { name: "Show right sidebar" }).click();
  const sidebar = page.getByRole("complementary", { name: "Right sidebar" });
  const dialog = page.getByRole("dialog", { name: "New note from template" });

  // A template doesn't tell its file's name, so the new file is the one not yet in this set.
  const made = new Set<string>();
  for (const [i, { name }] of DEFAULT_TEMPLATES.entries()) {
    await page.keyboard.press("Control+Shift+N");
    await dialog.waitFor();
    // Template i is reached by i presses, which needs the dialog to list them in the array's
    // order; the region's name confirms it before Enter.
    for (let step = 0; step < i; step++) await page.keyboard.press("ArrowDown");
    await dialog.getByRole("region", { name, exact: true }).waitFor();
    await page.keyboard.press("Enter");
    await dialog.waitFor({ state: "detached" });

    const files = (await readdir(study)).filter((file) => file.endsWith(".md"));
    const file = files.find((file) => !made.has(file)) ?? "";
    made.add(file);
    const text = await readFile(join(study, file), "utf8");
    expect(text).not.toMatch(/\{\{|\}\}/);
    // Exactly one empty line follows the last text; the optional space lets an empty list item, "-
    // ", pass.
    expect(text).toMatch(/\S ?\n\n$/);
    const { data } = parseFrontmatter(text);
    expect(data.get("created")).toBe(todayIso());
    for (const [key, value] of data) {
      const row = sidebar.getByLabel(key, { exact: true }).first();
      // Lists are passed over, and null counts as an empty field.
      if (!Array.isArray(value)) {
        await expect.poll(() => row.inputValue(), PATIENTLY).toBe(String(value ?? ""));
      }
    }
  }
  expect([...made]).toHaveLength(DEFAULT_TEMPLATES.length);
  expect([...made]).toContain("John 3-16 — Study.md");

  await page.getByRole("tab", { name: /Untitled sermon/ }).click();
  await page.getByTitle("Open Romans 8:28").click();
  await page.getByRole("tab", { name: "Romans 8", selected: true }).waitFor();
});
