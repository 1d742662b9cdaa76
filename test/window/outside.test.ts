/*
 * Drives the program from outside its window: by launch arguments, by a second launch on the same
 * folders and, on Linux, by the desktop's own link opener. The helpers lay out studies on disk,
 * and a list of recent ones before the program starts, because a link gives only a study's name
 * and the path has to come from that list. A second launch is expected to end with code 0, while
 * its effect shows up in the window of the first.
 */
import { execFile } from "node:child_process";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { promisify } from "node:util";
import { expect, test } from "vitest";
import { runProgram, startProgram } from "../harness/program";
import { makeTemporaryFolder } from "../harness/temporary-folder";

type Program = Awaited<ReturnType<typeof startProgram>>;

/** A study with some notes, as the program leaves it. */
async function makeStudy(name: string, ...notes: string[]): Promise<string> {
  const path = join(await makeTemporaryFolder(), name);
  // Creates the study folder as well, which the notes below are written into.
  await mkdir(join(path, ".quillmarsh"), { recursive: true });
  // The text names its own file, so seeing it on screen tells which note is open.
  for (const note of notes) await writeFile(join(path, note), `The text of ${note}`);
  return path;
}

/** The folders of a program that has opened these studies before. */
async function makeFolders(...studies: string[]): Promise<Program["folders"]> {
  const home = await makeTemporaryFolder();
  const userData = join(home, ".config/Quillmarsh");
  await mkdir(userData, { recursive: true });
  // All get the same time, so only their place in the array tells them apart: Ruth is given first
  // and is later clicked as "01 Ruth".
  const recents = studies.map((path) => ({ name: basename(path), path, lastOpenedAt: 1 }));
  await writeFile(join(userData, "recents.json"), JSON.stringify(recents));
  return { home, userData, documents: join(home, "Documents") };
}

/**
 * Waits until the second launch has ended, so calls made one after another can't overlap and their
 * inputs arrive in order.
 */
async function launchAgain({ folders }: Program, ...args: string[]): Promise<void> {
  const second = await runProgram({ folders, args });
  expect(await second.ended).toBe(0);
}

const waitForActiveTab = ({ page }: Program, name: string) =>
  page.getByRole("tab", { selected: true, name }).waitFor();

test("links are followed when they start the program, and only once", async () => {
  const study = await makeStudy("Ruth", "Kin.md");
  // The links say "ruth" and the study is called "Ruth", so the name has to be matched without
  // regard to case.
  const links = ["quillmarsh:open?vault=ruth&file=Kin", "quillmarsh:new?vault=ruth&name=Gleaning"];
  const program = await startProgram({
    folders: await makeFolders(study),
    args: ["--", ...links],
  });
  // Gleaning belongs to the last link, so once its tab is active the tabs can be read without
  // polling.
  await waitForActiveTab(program, "Gleaning");
  expect(await program.page.getByRole("tab").allTextContents()).toEqual(["Kin", "Gleaning"]);

  // The page starts afresh here and the study is picked again. If the launch links were followed a
  // second time, the folder could hold another new note beside Gleaning.md.
  await program.page.reload();
  await program.page.getByRole("button", { name: "Open an existing folder" }).click();
  await program.page.getByRole("button", { name: "01 Ruth" }).click();
  await waitForActiveTab(program, "Gleaning");
  expect(await readdir(study)).toEqual([".quillmarsh", "Gleaning.md", "Kin.md"]);
});

test("a note opens in its own study, and the words typed in another are stored before", async () => {
  const [ruth, jonah] = [await makeStudy("Ruth", "Kin.md"), await makeStudy("Jonah", "Fish.MD")];
  const program = await startProgram({ args: [join(ruth, "Kin.md")] });
  await program.page.getByText("The text of Kin.md").click();
  // Nothing saves these words explicitly. The launch below moves the window to another study, so
  // they have to be written before that.
  await program.page.keyboard.type("Boaz ");

  // As npm does it: the person types in one folder, and the program runs in another.
  const second = await runProgram({
    folders: program.folders,
    args: ["Fish.MD", "Nowhere.md"],
    env: { INIT_CWD: jonah },
  });
  expect(await second.ended).toBe(0);
  await program.page.getByText("The text of Fish.MD").waitFor();
  await program.page.getByText("Not found: Nowhere.md").waitFor();
  // Read once, without polling: Jonah's note is already on screen, and Ruth's words must have been
  // stored before it opened.
  expect(await readFile(join(ruth, "Kin.md"), "utf8")).toContain("Boaz ");
});

test("inputs are followed in their order while a study is opening", async () => {
  const studies = [await makeStudy("Ruth", "Kin.md"), await makeStudy("Jonah", "Fish.md")];
  const program = await startProgram({ folders: await makeFolders(...studies) });
  await program.page.getByRole("button", { name: "Open an existing folder" }).click();
  const release = program.hold();
  await program.page.getByRole("button", { name: "01 Ruth" }).click();
  // Not awaited yet, so that release can be called while the launch is under way. Its exit code is
  // checked after that.
  const launched = launchAgain(
    program,
    join(studies[1] as string, "Fish.md"),
    "quillmarsh://bible?ref=John+3:16",
    "quillmarsh://open?vault=Jonah&file=../../etc/passwd",
  );
  release();
  await launched;
  // This answers the last of the three inputs, so the two before it have their tabs by now. The
  // path is taken as the name of a note, and no tab opens for it.
  await program.page.getByText("No note is called “../../etc/passwd” yet.").waitFor();
  // The plus sign in "John+3:16" has become a space.
  expect(await program.page.getByRole("tab").allTextContents()).toEqual(["Fish", "John 3:16"]);
});

test("the welcome screen says what a link did not find, and a verse waits for a study", async () => {
  const program = await startProgram();
  // The study is on disk but in no list of recent ones, so the link with vault=Ruth can't find it,
  // while the plain path further down can.
  const study = await makeStudy("Ruth", "Kin.md");
  await launchAgain(program, "quillmarsh:bible?ref=Ruth%201");
  await launchAgain(program, "quillmarsh:open?vault=Ruth&file=Kin");
  await program.page.getByText("No study called “Ruth” has been opened here yet.").waitFor();
  await launchAgain(program, join(study, "Kin.md"));
  // The verse was asked for first, with no study open. It shows once the path has opened one, and
  // its tab is the active one, not Kin.
  await waitForActiveTab(program, "Ruth 1");
});

test("the program tells its versions, and writes down the first that was started", async () => {
  const { page, folders } = await startProgram();
  const info = await page.evaluate(() => window.api.app.getInfo());
  expect(info.browserEngineVersion).toMatch(/^\d+\./);
  // The line breaks on both sides make this a whole heading line: "## 1.2" would not be found in
  // "## 1.2.1".
  expect(await page.evaluate(() => window.api.updater.getChangelog())).toContain(
    `\n## ${info.version}\n`,
  );
  const lastSeen = join(folders.userData, "last-seen-version");
  // The file may not exist yet. The error is turned into text, which doesn't equal the version, so
  // the poll tries again instead of failing.
  await expect
    .poll(() => readFile(lastSeen, "utf8").catch(String), { timeout: 10_000 })
    .toBe(info.version);
});

test.runIf(process.platform === "linux")(
  "the desktop brings a link to the person's own program",
  async () => {
    // The space and the ampersand must be written as %20 and %26 in the link below, as a bare "&"
    // would end the vault value after "Ruth ".
    const folders = await makeFolders(await makeStudy("Ruth & Naomi"));
    const config = join(folders.home, ".config");
    const data = join(folders.home, ".local/share");
    // The same .config that makeFolders writes the recent studies into, so the program, xdg-open
    // and readDefaults all look in one place.
    const env = { HOME: folders.home, XDG_CONFIG_HOME: config, XDG_DATA_HOME: data };
    const program = await startProgram({ folders, env, isPersonsOwn: true });
    const readDefaults = () => readFile(join(config, "mimeapps.list"), "utf8").catch(String);
    await expect
      .poll(readDefaults, { timeout: 10_000 })
      .toContain("x-scheme-handler/quillmarsh=quillmarsh.desktop");
    // The program registers itself for its links only and leaves the default for markdown files
    // alone.
    expect(await readDefaults()).not.toContain("markdown");

    await promisify(execFile)(
      "xdg-open",
      ["quillmarsh:new?vault=Ruth%20%26%20Naomi&name=Where you go"],
      { env: { ...process.env, ...env, DISPLAY: ":987", XDG_CURRENT_DESKTOP: "X-Generic" } },
    );
    await waitForActiveTab(program, "Where you go");
  },
);
