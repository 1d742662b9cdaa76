/*
 * Tests renaming, reconciling and creating topics on real files in a temporary study. A test lays
 * out files with `addFiles`, calls the topic functions, and compares the whole study from
 * `readStudy`, so that a file changed by mistake shows up as well. The announcements of changed
 * notes and the moves are spied on: `announced` reads the former, and some tests replace the
 * latter to make a move fail or to imitate another disk. A renaming that was cut short is set up
 * through `begun-renaming.json` in the user data folder, which `finishRenaming` picks up.
 */
import { isUtf8 } from "node:buffer";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { mkdir, readdir, readFile, rename, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { toSlashes } from "../../shared/paths";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { broadcastFileContentChanged } from "../notes/content-changes";
import { writeLastWords } from "./last-words";
import { moveEntry } from "./moves";
import { readFile as readNote, writeFile as saveNote } from "./note-files";
import { createTopic, finishRenaming, reconcileTopics, renameTopic } from "./topics";

// With `spy` the real functions still run, and their calls are recorded.
vi.mock("../notes/content-changes", { spy: true });
vi.mock("./moves", { spy: true });

type Files = Record<string, string | Buffer>;

let study: string;

beforeEach(async () => {
  // The recorded calls would otherwise pile up from test to test, and `announced` would list those
  // of earlier ones.
  vi.clearAllMocks();
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  study = join(folder, "Study");
  // This folder is empty and doesn't show in `readStudy`, which lists files and no folders.
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
});

/**
 * Paths start at the study, so `../begun-renaming.json` lands beside it, in the user data folder.
 * A file that is there already is written over.
 */
async function addFiles(files: Files): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(study, path)), { recursive: true });
    await writeFile(join(study, path), content);
  }
}

/** Every file of the study by its path, as text. */
async function readStudy(): Promise<Files> {
  const entries = await readdir(study, { recursive: true, withFileTypes: true });
  const paths = entries.filter((entry) => entry.isFile()).map((e) => join(e.parentPath, e.name));
  const contents = await Promise.all(paths.map((path) => readFile(path)));
  // Latin-1 gives each byte a character of its own, so a file that isn't UTF-8 can still be
  // compared without loss.
  const texts = contents.map((bytes) => bytes.toString(isUtf8(bytes) ? "utf8" : "latin1"));
  return Object.fromEntries(
    paths.map((path, i) => [toSlashes(path.slice(study.length + 1)), texts[i] ?? ""]),
  );
}

/**
 * The paths of the announced notes within the study, in the order of the calls; a note announced
 * twice is listed twice.
 */
const announced = () =>
  vi
    .mocked(broadcastFileContentChanged)
    .mock.calls.map(([path]) => toSlashes(path.slice(study.length + 1)));

const inTopic = (topic: string) => `---\ntopics: [${topic}]\n---\nText`;

test("a renamed topic takes its notes along and is renamed in the whole study", async () => {
  // A lone 0xE9 at the end is no valid UTF-8. This note names the topic too, but has to keep its
  // bytes and isn't counted.
  const latin1 = Buffer.from(`${inTopic("Grace")} caf\xe9`, "latin1");
  await addFiles({
    "Topics/Grace/Grace - Psalm 23.md": inTopic("Grace"),
    "Topics/Grace/Grace — Psalm 23.md": inTopic("GRACE"),
    "Topics/Grace/Deep/Grace — Ruth.md": "Text",
    "Topics/Grace/map.png": "picture",
    "Sermons/Grace — Mark.md": inTopic("Hope, grace"),
    "Sermons/Luke.md": inTopic("Hope"),
    "Sermons/old.md": latin1,
  });
  const newPath = join(study, "Topics/Mercy");
  // The slash and the outer blanks drop out of the name, which leaves `Mercy`. Three notes get new
  // front matter. Two files get a new name, as the prefix counts with a long dash and within the
  // topic's folder, also further down: the one with a hyphen and the one under `Sermons` keep
  // theirs.
  expect(await renameTopic(join(study, "Topics/Grace"), " Mer/cy ")).toEqual({
    newPath,
    updatedNotes: 3,
    renamedFiles: 2,
  });
  expect(await readStudy()).toEqual({
    "Topics/Mercy/Grace - Psalm 23.md": inTopic("Mercy"),
    "Topics/Mercy/Mercy — Psalm 23.md": inTopic("Mercy"),
    "Topics/Mercy/Deep/Mercy — Ruth.md": "Text",
    "Topics/Mercy/map.png": "picture",
    "Sermons/Grace — Mark.md": inTopic("Hope, Mercy"),
    "Sermons/Luke.md": inTopic("Hope"),
    "Sermons/old.md": latin1.toString("latin1"),
  });
  // Notes are announced by their new paths. `Mercy — Ruth.md` is missing because it was moved with
  // its text unchanged.
  expect(announced().sort()).toEqual([
    "Sermons/Grace — Mark.md",
    "Topics/Mercy/Grace - Psalm 23.md",
    "Topics/Mercy/Mercy — Psalm 23.md",
  ]);
});

test("links to the notes that a topic's new name renames lead there still", async () => {
  const files = {
    "Topics/Grace/Grace.md": "[[Grace — John 1.14|John 1:14]], [[Overview]]",
    "Topics/Grace/Grace — John 1.14.md": "Text",
    "Topics/Grace/Overview.md": "[[Topics/Grace/Grace — John 1.14#Word]]",
    "Sermons/Grace — John 1.14.md": "A namesake",
    "Sermons/Mark.md": "[[grace — john 1.14]]",
    "Other.md": "![[Topics/Grace/Grace — John 1.14.md]] [[Grace]]",
  };
  await addFiles(files);
  // The count of updated notes covers front matter alone: links are rewritten here, and it stays
  // 0. The two renamed files are the overview, called just like the topic, and the verse note.
  await expect(renameTopic(join(study, "Topics/Grace"), "Mercy")).resolves.toMatchObject({
    updatedNotes: 0,
    renamedFiles: 2,
  });
  // The link in `Sermons/Mark.md` leads to the namesake beside it, which isn't renamed, so it
  // stays. The embedded link in `Other.md` is written anew and loses its extension.
  expect(await readStudy()).toEqual({
    "Topics/Mercy/Mercy.md": "[[Mercy — John 1.14|John 1:14]], [[Overview]]",
    "Topics/Mercy/Mercy — John 1.14.md": "Text",
    "Topics/Mercy/Overview.md": "[[Topics/Mercy/Mercy — John 1.14#Word]]",
    "Sermons/Grace — John 1.14.md": "A namesake",
    "Sermons/Mark.md": "[[grace — john 1.14]]",
    "Other.md": "![[Topics/Mercy/Mercy — John 1.14]] [[Mercy]]",
  });
  expect(announced()).toContain("Other.md");
});

test("links to a topic's overview, and to another note of its new name, lead there still", async () => {
  await addFiles({
    "Sermons/Tears.md": "[[Jesus Wept|Why?]] [[Tears]]",
    "Topics/Jesus Wept/Jesus Wept.md": "[[Jesus Wept#Text]] [[tears]]",
  });
  await renameTopic(join(study, "Topics/Jesus Wept"), "Tears");
  // Two notes are called `Tears` now, so a bare name could lead to the wrong one. Links to the
  // overview get its path, and the overview's own `[[tears]]`, which meant the sermon, gets the
  // path of that. `[[Tears]]` within the sermon still leads to itself and stays.
  expect(await readStudy()).toEqual({
    "Sermons/Tears.md": "[[Topics/Tears/Tears|Why?]] [[Tears]]",
    "Topics/Tears/Tears.md": "[[Topics/Tears/Tears#Text]] [[Sermons/Tears]]",
  });
});

test("links by a path lead to no namesake, even if the program is killed midway", async () => {
  await addFiles({
    "Mark.md": "[[Topics/Grace/Psalm 23]]",
    "Sermons/Psalm 23.md": "A namesake",
    "Topics/Grace/Psalm 23.md": "Text",
  });
  await renameTopic(join(study, "Topics/Grace"), "Mercy");
  expect((await readStudy())["Mark.md"]).toBe("[[Topics/Mercy/Psalm 23]]");

  // It has written the link, and not moved the note yet.
  const topicPath = join(study, "Topics/Mercy");
  // The record names the folder as it is still called, along with the name it is to get. The link
  // already points to a path that doesn't exist yet, and mustn't be turned towards the namesake
  // under `Sermons` on that account.
  await addFiles({
    "Mark.md": "[[Topics/Hope/Psalm 23]]",
    "../begun-renaming.json": JSON.stringify({ topicPath, newName: "Hope" }),
  });
  await finishRenaming();
  expect((await readStudy())["Mark.md"]).toBe("[[Topics/Hope/Psalm 23]]");
});

// `???` has nothing left once the forbidden characters are gone, and `hope` meets the folder
// `Hope` although the case differs. With `Mercy` the folder's name is free, but `Grace — a.md`
// would have to take the name of a note that exists.
test.each([
  ["???", "Topic name cannot be empty"],
  [".Mercy", "Name cannot start with a dot"],
  ["con", '"con" is a reserved name on Windows. Pick another.'],
  ["hope", 'A folder named "Hope" already exists here.'],
  ["Mercy", 'There is a note named "Mercy — a.md" already. Rename that one first.'],
])("a topic can't be renamed to %s, and nothing is changed", async (name, message) => {
  await addFiles({
    "Topics/Grace/Grace — a.md": inTopic("Grace"),
    "Topics/Grace/Mercy — a.md": "Another",
    "Topics/Hope/a.md": inTopic("Grace"),
  });
  const before = await readStudy();
  await expect(renameTopic(join(study, "Topics/Grace"), name)).rejects.toThrow(message);
  expect(await readStudy()).toEqual(before);
});

test("a topic that can't get its new name keeps the old one everywhere", async () => {
  const files = {
    "Topics/Grace/Grace — Psalm 23.md": inTopic("Grace"),
    "Sermons/Mark.md": inTopic("Hope, grace"),
    "Sermons/Luke.md": "[[Grace — Psalm 23]]",
  };
  await addFiles(files);
  const { moveEntry: move } = await vi.importActual<typeof import("./moves")>("./moves");
  // The first move is real and the second fails, so there is something to undo. After these two
  // the spy runs the real function again, which the way back needs.
  vi.mocked(moveEntry)
    .mockImplementationOnce(move)
    .mockRejectedValueOnce(new Error("ENOSPC: no space left on device"));
  await expect(renameTopic(join(study, "Topics/Grace"), "Mercy")).rejects.toThrow("ENOSPC");
  // Names, front matter and the link are all as they were, wherever the failure struck.
  expect(await readStudy()).toEqual(files);
});

test("a topic that a killed program has renamed in some notes is renamed at the next start", async () => {
  // Each file shows another stage: the first is done, the second has its front matter but not its
  // name, and the third is untouched. The folder still has its old name.
  await addFiles({
    "Topics/Grace/Mercy — Psalm 23.md": inTopic("Mercy"),
    "Topics/Grace/Grace — Ruth.md": inTopic("Mercy"),
    "Sermons/Mark.md": inTopic("Hope, grace"),
    "../begun-renaming.json": JSON.stringify({
      topicPath: join(study, "Topics/Grace"),
      newName: "Mercy",
    }),
  });
  await finishRenaming();
  // The second call finds nothing left to do and must not change the result.
  await finishRenaming();
  expect(await readStudy()).toEqual({
    "Topics/Mercy/Mercy — Psalm 23.md": inTopic("Mercy"),
    "Topics/Mercy/Mercy — Ruth.md": inTopic("Mercy"),
    "Sermons/Mark.md": inTopic("Hope, Mercy"),
  });
});

test("a topic for whose way back a full disk has no room is renamed at the first start that has some", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await addFiles({
    "Topics/Grace/Grace — Psalm 23.md": inTopic("Grace"),
    "Topics/Grace/Grace — Ruth.md": inTopic("Grace"),
  });
  const { moveEntry: move } = await vi.importActual<typeof import("./moves")>("./moves");
  const isFull = Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
  // Unlike a single rejection, this one holds for all later moves, so undoing the first move fails
  // as well.
  vi.mocked(moveEntry).mockImplementationOnce(move).mockRejectedValue(isFull);
  await expect(renameTopic(join(study, "Topics/Grace"), "Mercy")).rejects.toThrow("no space");
  // This attempt fails too, but it resolves, and what was begun must stay on record for the next
  // one.
  await finishRenaming();
  // The disk has room again: the reset gives the spy its real function back.
  vi.mocked(moveEntry).mockReset();
  await finishRenaming();
  expect(await readStudy()).toEqual({
    "Topics/Mercy/Mercy — Psalm 23.md": inTopic("Mercy"),
    "Topics/Mercy/Mercy — Ruth.md": inTopic("Mercy"),
  });
});

test("another case of letters is another name for a topic", async () => {
  await addFiles({ "Topics/Grace/Grace — a.md": inTopic("Grace") });
  // On a disk that takes both cases for the same name, `grace` is there already as the topic
  // itself, and that mustn't count as taken.
  await renameTopic(join(study, "Topics/Grace"), "grace");
  expect(await readStudy()).toEqual({ "Topics/grace/grace — a.md": inTopic("grace") });
});

test("saves during a topic's rename are kept, and none brings the old folder back", async () => {
  // So many notes keep the renaming busy long enough for the loop below to save in between.
  const notes = Array.from({ length: 300 }, (_, i) => [`Sermons/${i}.md`, inTopic("Grace")]);
  await addFiles({ ...Object.fromEntries(notes), "Topics/Grace/a.md": inTopic("Grace") });
  const oldPath = join(study, "Topics/Grace");
  const elsewhere = join(study, "Sermons/200.md");
  const below = join(oldPath, "a.md");

  const renaming = renameTopic(oldPath, "Mercy");
  // What the note says in the end if no save gets through before the folder moves.
  let savedBelow = inTopic("Mercy");
  // Goes on until the old folder is gone, with a new number in each round to tell the saves apart.
  for (let i = 0; existsSync(oldPath); i++) {
    await saveNote(elsewhere, `${inTopic("Grace")} ${i}`);
    // The topic may or may not have been renamed in this note by now, so the end of the text alone
    // is compared.
    expect(await readNote(elsewhere)).toMatch(new RegExp(` ${i}$`));
    try {
      await saveNote(below, `${inTopic("Grace")} ${i}`);
      // The save went in under the old topic, and the renaming has yet to change that in the new
      // text without losing the number.
      savedBelow = `${inTopic("Mercy")} ${i}`;
    } catch (error) {
      // Once the folder has moved, a save to the old path has to fail as missing; making the
      // folder anew would leave a second topic behind.
      expect(error).toMatchObject({ code: "ENOENT" });
    }
  }
  await renaming;
  // Looks again after the renaming has ended, in case something brought the folder back after the
  // loop.
  expect(existsSync(oldPath)).toBe(false);
  expect(await readNote(join(study, "Topics/Mercy/a.md"))).toBe(savedBelow);
});

test("what another program writes while a topic is renamed is kept", async () => {
  const notes = Array.from({ length: 100 }, (_, i) => [`Sermons/${i}.md`, inTopic("Grace")]);
  await addFiles({ ...Object.fromEntries(notes), "Topics/Grace/a.md": inTopic("Grace") });
  const renaming = renameTopic(join(study, "Topics/Grace"), "Mercy");
  // A changed note under `Sermons` is the sign that the renaming has begun to write.
  const isUnderWay = () =>
    notes.some(([path = ""]) => readFileSync(join(study, path), "utf8") !== inTopic("Grace"));
  // Each round lets the event loop turn, as the renaming couldn't get on otherwise.
  while (!isUnderWay()) await setImmediate();
  // Writes straight to the disk, past the app's own way of saving. Being synchronous, it lets no
  // other code of this process run between the last look and the write.
  writeFileSync(join(study, "Topics/Grace/a.md"), `${inTopic("Grace")} of another program`);
  await renaming;
  expect(await readNote(join(study, "Topics/Mercy/a.md"))).toBe(
    `${inTopic("Mercy")} of another program`,
  );
});

test("last words reach the notes that have another name by their topic now", async () => {
  await addFiles({ "Topics/Grace/Grace — a.md": "Text", "Topics/Hope/Grace — b.md": "Text" });
  // Has to come before the renaming: `Grace — b.md` under `Hope` gets its new name because `Grace`
  // is still a topic.
  await reconcileTopics(study);
  await renameTopic(join(study, "Topics/Grace"), "Mercy");
  // Both paths are the old ones, which no longer exist, as a window would know them that hasn't
  // heard of the new names.
  await writeLastWords(join(study, "Topics/Grace/Grace — a.md"), "Last words of a", ["Text"]);
  await writeLastWords(join(study, "Topics/Hope/Grace — b.md"), "Last words of b", ["Text"]);
  expect(await readStudy()).toEqual({
    "Topics/Mercy/Mercy — a.md": "Last words of a",
    "Topics/Hope/Hope — b.md": "Last words of b",
  });
});

test("reconciling brings names and front matter in line with the folders", async () => {
  await addFiles({
    "Topics/Hope/Faith — Romans 5.md": inTopic("faith, Gone"),
    "Topics/Hope/Psalms — 23.md": "Text",
    "Topics/Hope/Faith — taken.md": "Text",
    "Topics/Hope/Hope — taken.md": inTopic("Hope"),
    "Topics/Faith/a.md": "---\ntopics: Faith, Hope\n---\n",
    "Sermons/Mark.md": inTopic("Gone"),
  });
  // The one renamed file is `Faith — Romans 5.md`: `Psalms` is no topic, and the name that `Faith
  // — taken.md` would get is in use. In the front matter `Gone` has no folder and gives way to
  // `Hope`, while `faith` has one and stays. `Faith, Hope` without brackets is a single value that
  // matches no folder, so it becomes `Faith`. Notes outside the topics are left alone.
  expect(await reconcileTopics(study)).toEqual({ renamedFiles: 1, updatedNotes: 2 });
  expect(await readStudy()).toEqual({
    "Topics/Hope/Hope — Romans 5.md": inTopic("faith, Hope"),
    "Topics/Hope/Psalms — 23.md": "Text",
    "Topics/Hope/Faith — taken.md": "Text",
    "Topics/Hope/Hope — taken.md": inTopic("Hope"),
    "Topics/Faith/a.md": "---\ntopics: Faith\n---\n",
    "Sermons/Mark.md": inTopic("Gone"),
  });
  expect(announced().sort()).toEqual(["Topics/Faith/a.md", "Topics/Hope/Hope — Romans 5.md"]);
  // A second run has nothing to do, so the first has settled everything that it can.
  expect(await reconcileTopics(study)).toEqual({ renamedFiles: 0, updatedNotes: 0 });
});

test("a study without topics needs no reconciling", async () => {
  // There is no `Topics` folder at all here, and that is no error.
  expect(await reconcileTopics(study)).toEqual({ renamedFiles: 0, updatedNotes: 0 });
});

test("makes a topic's folder under its name, or under a free one", async () => {
  await expect(createTopic(study, ".hidden")).rejects.toThrow("Name cannot start with a dot");
  // A refused name leaves no trace, not even the folder that holds the topics.
  expect(existsSync(join(study, "Topics"))).toBe(false);

  expect(await createTopic(study, " Pray: er? ")).toBe(join(study, "Topics/Pray er"));
  await expect(createTopic(study, "pray er")).rejects.toThrow(
    'A folder named "Pray er" already exists here.',
  );
  // A blank name and none at all both ask for the default one. They run at the same time and still
  // must not end up with the same folder; which of them gets the number is open, hence the
  // sorting.
  const names = await Promise.all([createTopic(study, "  "), createTopic(study)]);
  expect(names.sort()).toEqual([
    join(study, "Topics/Untitled Topic"),
    join(study, "Topics/Untitled Topic 1"),
  ]);
});

test("a renamed topic and its notes are called as the disk of a Mac lists them", async () => {
  await addFiles({ "Topics/Grace/Grace — Ruth.md": inTopic("Grace") });
  // Stands for a disk that stores letters with accents in pieces: the file ends up under another
  // spelling than the one asked for.
  vi.mocked(moveEntry).mockImplementation((from, to) => rename(from, to.normalize("NFD")));
  const { newPath } = await renameTopic(join(study, "Topics/Grace"), "\u00c9lie");
  vi.mocked(moveEntry).mockReset();
  // The typed name has É as one character, while the disk lists an E followed by the accent
  // U+0301. Paths are compared by their characters, so the result and the announcements have to
  // use the disk's spelling.
  const inPieces = "E\u0301lie";
  expect(newPath).toBe(join(study, "Topics", inPieces));
  expect(announced()).toEqual([`Topics/${inPieces}/${inPieces} — Ruth.md`]);
});
