/*
 * Runs the program twice, as laptop and desktop, against one sync server and checks that a study
 * written on both ends up alike without losing words. The test is one long story: each stage
 * leaves files and carets as the next one needs them, so its steps can't be reordered. Words typed
 * go through the editor, while direct file calls play changes made outside the program. Results
 * are mostly polled, since syncing ends at no fixed moment.
 */
import { mkdir, readdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { isConflictCopy } from "../../main/sync/conflict-names";
import { hasKeyring, startKeyring } from "../harness/keyring";
import { startProgram } from "../harness/program";
import { fillStudy, pickStudy } from "../harness/study";
import { startSyncServer } from "../harness/sync-server";

const PATIENTLY = { timeout: 40_000 };

/** The notes in a folder, without or with their conflict copies. */
async function readNotes(root: string, { hasCopies = false } = {}) {
  // A recursive readdir gives paths relative to the root, so the maps of two machines can be
  // compared though their folders differ.
  const paths = (await readdir(root, { recursive: true })).filter(
    (path) => path.endsWith(".md") && (hasCopies || !isConflictCopy(path)),
  );
  const notes = paths.map(async (path) => [path, await readFile(join(root, path), "utf8")]);
  return Object.fromEntries(await Promise.all(notes));
}

/** Opens a study with "Ruth.md", and hands back a way to write in it. */
async function openRuth(page: Page, study: string) {
  await fillStudy(study, { panes: [["Ruth.md"]] });
  await pickStudy(page, study);
  const editor = page.locator(".cm-content");
  return async (words: string, place = "Control+End") => {
    await editor.click();
    await page.keyboard.press(place);
    await page.keyboard.type(words);
  };
}

test.runIf(hasKeyring)(
  "two machines keep one study, whatever happens to them",
  async () => {
    // The laptop gets this environment at both its starts, together with the same folders; after
    // the second start nobody signs in again.
    const env = await startKeyring();
    const service = await startSyncServer();
    const laptop = await startProgram({ env });
    const desktop = await startProgram();
    const here = join(laptop.folders.documents, "Ruth");
    const there = join(desktop.folders.documents, "Ruth");
    await mkdir(join(here, "Topics/Grace"), { recursive: true });
    await writeFile(join(here, "Ruth.md"), "Where you go");
    await writeFile(join(here, "Topics/Grace/Boaz.md"), "A worthy man");

    const account = { serverUrl: service.address, email: "ruth@example.org", password: "lamb" };
    for (const { page } of [laptop, desktop]) {
      const signedIn = await page.evaluate((account) => window.api.sync.signIn(account), account);
      expect(signedIn).toEqual({ ok: true });
    }
    // The callback runs in the page, which knows nothing of this scope, so the path goes in as an
    // argument.
    const uploaded = await laptop.page.evaluate(async (root) => {
      await window.api.sync.enableSync(root, { createRemote: true });
      return window.api.sync.initialUpload(root);
    }, here);
    expect(uploaded).toMatchObject({ ok: true, uploaded: 2 });
    const pulled = await desktop.page.evaluate(async (root) => {
      const [study] = await window.api.sync.listRemoteStudies();
      return window.api.sync.pullRemoteStudy(study?.id ?? "", root);
    }, there);
    expect(pulled).toMatchObject({ ok: true, downloaded: 2 });

    // The words from the other machine arrive behind the caret, which stays where it is.
    const writeHere = await openRuth(laptop.page, here);
    const writeThere = await openRuth(desktop.page, there);
    // Typing nothing only sets the caret before "Where". The bare "> " further down is typed
    // without a new click, so it shows whether the caret stayed there.
    await writeThere("", "Control+Home");
    await writeHere(" I will go");
    const textThere = () => desktop.page.locator(".cm-content").textContent();
    await expect.poll(textThere, PATIENTLY).toBe("Where you go I will go");
    await desktop.page.keyboard.type("> ");
    await expect
      .poll(async () => (await readNotes(here))["Ruth.md"], PATIENTLY)
      .toContain("> Where");

    // The laptop must list "Mercy" alone: the old folder has to vanish, not just the new one
    // appear.
    await rename(join(there, "Topics/Grace"), join(there, "Topics/Mercy"));
    await expect.poll(() => readdir(join(here, "Topics")), PATIENTLY).toEqual(["Mercy"]);

    const connect = service.cutNetwork();
    await writeHere(" and your people");
    await writeThere(" where you stay");
    // SIGKILL leaves no time to save, so the laptop's words must be on disk first.
    await expect
      .poll(async () => (await readNotes(here))["Ruth.md"], PATIENTLY)
      .toContain("your people");
    await laptop.stop("SIGKILL");
    // Written while no program runs on the laptop, so only the next start can find it.
    await writeFile(join(here, "Naomi.md"), "Call me Mara");
    await connect();
    const restarted = await startProgram({ env, folders: laptop.folders });
    await openRuth(restarted.page, here);
    const copyToast = restarted.page.getByText("Also changed on another machine");
    await expect
      .poll(async () => Object.keys(await readNotes(there)).sort(), PATIENTLY)
      .toEqual(["Naomi.md", "Ruth.md", "Topics/Mercy/Boaz.md"]);
    await expect.poll(() => readNotes(here), PATIENTLY).toEqual(await readNotes(there));

    // Either machine's words may stand in the note or in a conflict copy, so they are looked for
    // in all texts together.
    const texts = [
      ...Object.values(await readNotes(here, { hasCopies: true })),
      ...Object.values(await readNotes(there, { hasCopies: true })),
    ].join("\n");
    expect(texts).toContain("and your people");
    expect(texts).toContain("where you stay");
    await copyToast.waitFor();
    await restarted.page.getByRole("button", { name: "Open", exact: true }).click();
    await restarted.page.getByRole("tab", { name: /Ruth \(conflict/ }).waitFor();
  },
  240_000, // the program starts three times
);
