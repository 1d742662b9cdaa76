import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, stat, truncate, writeFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { getSnapshotImpl, listFilesWithSnapshotsImpl, listForFileImpl } from "./browsing";
import { jsonlPath } from "./snapshot-paths";
import {
  hydrateCaches,
  notifyWrite,
  pruneAll,
  pruneFile,
  snapshotsSettled,
  takeSnapshot,
} from "./snapshots";

const MINUTE_MS = 60 * 1000;
const START = Date.parse("2026-05-03T10:00:00.000Z");

let folder: string;
let study: string;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  folder = await makeTemporaryFolder();
  study = join(folder, "Study");
  setAppFolders({ userData: folder, documents: folder, resources: folder });
});

afterEach(() => {
  vi.useRealTimers();
});

/** Saves a note so many minutes after the start. */
const save = async (minutes: number, text: string, path = "Ruth.md") => {
  vi.setSystemTime(START + minutes * MINUTE_MS);
  notifyWrite(study, path, text);
  await snapshotsSettled();
};
const entryOf = (minutes: number, content: string) => ({
  ts: new Date(START + minutes * MINUTE_MS).toISOString(),
  hash: `sha256:${createHash("sha256").update(content).digest("hex")}`,
  content,
});
/** Puts a snapshot file there as an earlier start may have left it. */
const store = async (lines: unknown[], path = "Ruth.md") => {
  const file = jsonlPath(study, path);
  await mkdir(dirname(file), { recursive: true });
  const texts = lines.map((line) => (typeof line === "string" ? line : JSON.stringify(line)));
  await writeFile(file, texts.map((text) => `${text}\n`).join(""));
  return file;
};
const stored = async (path = "Ruth.md") => {
  const text = await readFile(jsonlPath(study, path), "utf-8");
  expect(text.endsWith("\n")).toBe(true);
  return text
    .slice(0, -1)
    .split("\n")
    .map((line) => JSON.parse(line));
};

test("keeps a new text when the last snapshot is five minutes old", async () => {
  await save(0, "one");
  await save(4.99, "two");
  await save(5, "three");
  await save(20, "three");
  await save(21, "שלום\u2028four");
  expect(await stored()).toEqual([
    entryOf(0, "one"),
    entryOf(5, "three"),
    entryOf(21, "שלום\u2028four"),
  ]);
});

test("keeps the text that a write replaces before the new one, when a snapshot is due", async () => {
  notifyWrite(study, "Ruth.md", "oops", "the text of years");
  notifyWrite(study, "Ruth.md", "no", "oops");
  await snapshotsSettled();
  const before = { ...entryOf(0, "the text of years"), ts: new Date(START - 1).toISOString() };
  expect(await stored()).toEqual([before, entryOf(0, "oops")]);
});

test.each([
  ["with the last snapshots read at start", hydrateCaches],
  ["before they are read", async () => {}],
])("goes on after a restart, %s", async (_name, readAtStart) => {
  await store([entryOf(-9, "old"), entryOf(-3, "text"), '{"ts":"2026-05-03T09:59:']);
  await readAtStart();
  await save(0, "too soon");
  await save(3, "text");
  await save(4, "new");
  expect((await listForFileImpl(study, "Ruth.md")).map(({ preview }) => preview)).toEqual([
    "new",
    "text",
    "old",
  ]);
});

test("reads texts of any length, from both ends of their file", async () => {
  const texts = ["א\n".repeat(300_000), "short", '"}\n'.repeat(100_000), "Ω".repeat(200_000)];
  await store(texts.map((text, i) => entryOf(i - 60, text)));
  await save(0, texts.at(-1) ?? "");
  const summaries = await listForFileImpl(study, "Ruth.md");
  expect(summaries.map(({ byteSize }) => byteSize)).toEqual([400_000, 300_000, 5, 900_000]);
  for (const [i, text] of texts.entries()) {
    expect(await getSnapshotImpl(study, "Ruth.md", entryOf(i - 60, "").ts)).toBe(text);
  }
});

test("isn't held back by a snapshot of a clock that was ahead", async () => {
  await store([entryOf(100_000, "from the future")]);
  await save(0, "now");
  expect(await stored()).toHaveLength(2);
});

test("saves the next snapshot from a line that a crash has cut short", async () => {
  await save(0, "one");
  await save(10, "two");
  const file = jsonlPath(study, "Ruth.md");
  await truncate(file, (await stat(file)).size - 5);
  await save(20, "three");
  expect(await listForFileImpl(study, "Ruth.md")).toMatchObject([
    { preview: "three" },
    { preview: "one" },
  ]);
});

test("removes what is older than a week, and keeps the rest as it is", async () => {
  const week = 7 * 24 * 60;
  await store([
    entryOf(-week - 0.001, "older"),
    entryOf(-week, "a week old"),
    { ...entryOf(0, "timeless"), ts: "yesterday" },
    entryOf(-1, "new"),
  ]);
  const old = await store([entryOf(-week - 1, "older")], "Old.md");
  const recent = await store(["no snapshot", entryOf(-1, "new")], "Recent.md");
  const { ino } = await stat(recent);

  await pruneAll();
  expect(await stored()).toEqual([entryOf(-week, "a week old"), entryOf(-1, "new")]);
  expect((await stat(recent)).ino).toBe(ino);
  expect(await readdir(dirname(old))).toHaveLength(2);
});

test("keeps the snapshots that are added while their file is pruned", async () => {
  const old = Array.from({ length: 2000 }, (_, i) => entryOf(-8 * 24 * 60, `${i}`));
  const file = await store([...old, entryOf(-60, "recent")]);
  let isPruned = false;
  const pruned = pruneFile(file).then(() => {
    isPruned = true;
  });
  const added: string[] = [];
  while (!isPruned) {
    added.push(`added ${added.length}`);
    await takeSnapshot(study, "Ruth.md", added.at(-1) ?? "");
  }
  await pruned;
  await snapshotsSettled();
  expect((await stored()).map(({ content }) => content)).toEqual(["recent", ...added]);
});

test("lists the notes of a study by their latest snapshot, whatever their names", async () => {
  const longPath = `שיעורים/${"בראשית ".repeat(20)}.md`;
  await save(0, "one", "Sermons/Römer 8 (100%).md");
  await save(1, "two", longPath);
  await save(2, "three", longPath.replace("שיעורים", "דרשות"));
  await save(9, "four", longPath);
  await store(["no snapshot"], "Empty.md");
  await writeFile(
    join(dirname(jsonlPath(study, "a")), "%zz.jsonl"),
    JSON.stringify(entryOf(0, "")),
  );

  const latestTs = (minutes: number) => entryOf(minutes, "").ts;
  expect(await listFilesWithSnapshotsImpl(study)).toEqual([
    { relativePath: longPath, snapshotCount: 2, latestTs: latestTs(9) },
    {
      relativePath: longPath.replace("שיעורים", "דרשות"),
      snapshotCount: 1,
      latestTs: latestTs(2),
    },
    { relativePath: "Sermons/Römer 8 (100%).md", snapshotCount: 1, latestTs: latestTs(0) },
  ]);
  expect(await getSnapshotImpl(study, longPath, latestTs(9))).toBe("four");
  expect(await listFilesWithSnapshotsImpl(join(study, "other"))).toEqual([]);

  // Where they fit, the names stay what they always were.
  expect(jsonlPath("/studies/../study/", "Sermons/Römer 8 (100%).md")).toBe(
    join(
      folder,
      ".quillmarsh/snapshots",
      createHash("sha256").update(resolve("/study")).digest("hex").slice(0, 16),
      "Sermons%2FR%C3%B6mer%208%20(100%25).md.jsonl",
    ),
  );
});

test("sums up a snapshot by its size and its first words", async () => {
  await save(0, ` \n# Ρωμαίους\r\n\t8  ${"x".repeat(200)}`);
  expect(await listForFileImpl(study, "Ruth.md")).toEqual([
    {
      ts: "2026-05-03T10:00:00.000Z",
      hash: expect.stringMatching(/^sha256:[\da-f]{64}$/),
      byteSize: 226,
      preview: `# Ρωμαίους 8 ${"x".repeat(107)}`,
    },
  ]);
  expect(await getSnapshotImpl(study, "Ruth.md", "2026-05-03T10:00:00Z")).toBeNull();
  expect(await listForFileImpl(study, "Acts.md")).toEqual([]);

  const properties = "---\ntopics: [Grace]\n---\n";
  await save(5, `${properties}She met Boaz.`);
  await save(10, properties);
  expect(await listForFileImpl(study, "Ruth.md")).toMatchObject([
    { preview: "--- topics: [Grace] ---" },
    { preview: "She met Boaz." },
    {},
  ]);
});

test("never fails, though no snapshot can be written", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  await writeFile(join(folder, ".quillmarsh"), "a file in the folder's place");
  await save(0, "text");
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

test("a text of some MB waits five minutes for each of them", async () => {
  const drawing = "x".repeat(2.5 * 1024 * 1024);
  for (const minutes of [0, 14, 15]) await save(minutes, `${drawing} ${minutes}`);
  expect((await stored()).map(({ ts }) => ts)).toEqual([entryOf(0, "").ts, entryOf(15, "").ts]);
});
