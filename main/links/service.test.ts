/*
 * Tests the link index against real files in a temporary study, from the first build through
 * watcher events and saved notes to the copy that a page holds. A watcher is mostly a bare
 * EventEmitter, so a test decides when, and whether, a change is told. The yardstick is often a
 * second index built from nothing. Many tests share the one `linkIndex` that the handlers serve,
 * so it has to be stopped after each of them; others make a service of their own.
 */
import { spawnSync } from "node:child_process";
import { EventEmitter } from "node:events";
import { mkdir, rename, rm, symlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { followLinkIndex } from "../../bridge/link-index";
import { deserializeLinkIndex } from "../../shared/links/link-index";
import type { LinkIndex, LinkIndexPortion, LinkIndexSnapshot } from "../../shared/links/records";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { allHandlersReady, answerRequest } from "../frame/ipc";
import type { ConnectedPage } from "../frame/windows";
import { inTurn } from "../notes/turns";
import { writeFile as saveNote } from "../study/note-files";
import { startTreeWatcher, stopTreeWatcher } from "../study/tree-watcher";
import { registerLinkIndexHandlers } from "./handlers";
import { LinkIndexService, linkIndex } from "./service";

vi.mock("../recovery/snapshots", () => ({ notifyWrite: vi.fn() }));

registerLinkIndexHandlers();
allHandlersReady();

/**
 * An upper bound and no pause: waitFor ends as soon as its check passes.
 */
const LONGEST_WAIT_MS = 20_000;

let study: string;
const at = (path: string) => join(study, path);

beforeEach(async () => {
  study = await makeTemporaryFolder();
});

afterEach(stopTreeWatcher); // with it the index

async function write(path: string, text: string): Promise<void> {
  await mkdir(dirname(at(path)), { recursive: true });
  await writeFile(at(path), text);
}

/** The index of the study as it lies on the disk now. */
async function buildFromNothing(): Promise<LinkIndex | null> {
  // This emitter never fires, so the walk of the first build alone decides what the index says.
  // That makes it a measure for indexes that got there by many small updates.
  const service = new LinkIndexService();
  await service.start(study, new EventEmitter());
  return service.snapshot;
}

/** What an index says, with the order of the files, which a comparison of maps passes over. */
const inOrder = (index: LinkIndex | null) =>
  index && {
    fileMeta: Array.from(index.fileMeta),
    backlinks: new Map(index.backlinks),
    tagMap: new Map(index.tagMap),
  };

/** The page's end of the bridge, with copies of all that crosses. */
function openPage() {
  // An empty object will do, as the handler uses the page merely as the key of what it knows.
  let page = {} as ConnectedPage;
  const portions: LinkIndexPortion[] = [];
  return {
    ...followLinkIndex({
      async getPortion() {
        const portion = await answerRequest(page, "link-index:get-portion", []);
        // The round trip through JSON cuts all ties to the main side's objects. Where a later
        // snapshot holds the same object as an earlier one, the page's end must have kept it
        // itself.
        const copy = JSON.parse(JSON.stringify(portion)) as
          | LinkIndexPortion
          | "all is known"
          | null;
        // `typeof null` is "object" too, hence the second check; "all is known" is a string and no
        // portion either.
        if (typeof copy === "object" && copy) portions.push(copy);
        return copy;
      },
      onChanged: (handler) => linkIndex.onUpdated(handler),
    }),
    /** What has crossed since this was last asked. */
    takePortions: () => portions.splice(0),
    reconnect() {
      // A new key finds no record in the handlers' WeakMap, so the next request starts from
      // nothing known.
      page = {} as ConnectedPage;
    },
  };
}

/** The keys whose values are other objects than before. */
function newKeys(before: LinkIndexSnapshot | null, now: LinkIndexSnapshot | null): string[] {
  const listEntries = (snapshot: LinkIndexSnapshot | null): [string, object][] =>
    snapshot ? [...snapshot.fileMeta, ...snapshot.backlinks, ...snapshot.tagMap] : [];
  // Compares by identity, not by content: an entry that was rebuilt with equal content counts as
  // new.
  const known = new Set(listEntries(before).map(([, value]) => value));
  return listEntries(now).flatMap(([key, value]) => (known.has(value) ? [] : [key]));
}

test("after any changes equals an index built from nothing, in the window too", async () => {
  const folders = ["", "a/", "a/b/", "c/"];
  const names = ["One.md", "Two.md", "Three.markdown", "Plan.excalidraw"];
  const pick = <Item>(items: Item[]) => items[Math.floor(Math.random() * items.length)] as Item;
  const anyPath = () => pick(folders) + pick(names);
  const anyText = () =>
    Array.from({ length: 4 }, () =>
      pick([`[[${anyPath()}]]`, "[[one]]", "[[Two|x]]", "#tag", "#Tag", "# Title", "", "word"]),
    ).join("\n");
  // Picks are even, so half of the changes write, a quarter rename and a quarter remove. The plain
  // writes are known through the watcher alone, while saveNote also tells the index itself.
  const changes = [
    () => write(anyPath(), anyText()),
    () => write(anyPath(), anyText()),
    () => saveNote(at(anyPath()), anyText()),
    () => saveNote(at(anyPath()), anyText()),
    () => rename(at(anyPath()), at(anyPath())),
    () => rename(at(pick(folders)), at(pick(["c", "moved"]))),
    () => rm(at(anyPath())),
    () => rm(at(pick(["a/b", "moved"])), { recursive: true }),
  ];
  for (const folder of folders) await write(`${folder}One.md`, anyText());
  await startTreeWatcher(study);
  let shown: LinkIndex | null = null;
  openPage().onUpdated((snapshot) => {
    shown = snapshot && deserializeLinkIndex(snapshot);
  });

  for (let round = 0; round < 4; round++) {
    for (let i = 0; i < 30; i++) {
      await pick(changes)().catch(() => {}); // there may be no such file
      // The longest wait equals the debounce of 200 ms, so some changes fall into one burst and
      // others come about when its timer fires.
      await sleep(pick([0, 0, 0, 0, 20, 200]));
    }
    // All changes have ended by now, so this result is final. The watched index and the page may
    // still lag behind it, which is why both are waited for.
    const expected = inOrder(await buildFromNothing());
    await vi.waitFor(() => expect(inOrder(linkIndex.snapshot)).toEqual(expected), LONGEST_WAIT_MS);
    await vi.waitFor(() => expect(inOrder(shown)).toEqual(expected), LONGEST_WAIT_MS);
  }
});

test("catches up with what has changed before the watcher could tell", async () => {
  for (const name of ["Ruth", "Boaz", "Naomi"]) await write(`${name}.md`, "[[Ruth]]");
  const service = new LinkIndexService();
  await service.start(study, new EventEmitter());
  // No event tells of these three changes. catchUp has to find Ruth by its change time, Obed as a
  // path it didn't know, and Boaz by its absence from the walk.
  await write("Ruth.md", "[[Obed]]");
  await write("Topics/Obed.md", "#kin");
  await rm(at("Boaz.md"));
  await service.catchUp();
  expect(inOrder(service.snapshot)).toEqual(inOrder(await buildFromNothing()));
});

test("finds a heading behind a byte-order mark", async () => {
  // With the mark left in, "#" would not be the first character of its line.
  await write("Ruth.md", "\uFEFF# Gleaning");
  const index = await buildFromNothing();
  expect(index?.fileMeta.get(at("Ruth.md"))?.headings).toHaveLength(1);
});

test("sends a page portions, then differences, and it keeps what stays the same", async () => {
  const text = (link: string) => `[[${link}]] #tag\n${"# Title\n".repeat(100)}`;
  for (let i = 100; i < 400; i++) await write(`${i}.md`, text(`${i + 1}`));
  const page = openPage();
  expect(await page.getSnapshot()).toBeNull();
  await linkIndex.start(study, new EventEmitter());
  const first = await page.getSnapshot();
  expect(inOrder(first && deserializeLinkIndex(first))).toEqual(inOrder(linkIndex.snapshot));
  // The 300 paths count first, then each file counts 102: itself, one link and 100 headings. The
  // first portion closes after 47 files at 5094, the next five after 50 files each at 5100, and a
  // seventh holds the last three.
  expect(page.takePortions().length).toBeGreaterThan(2);
  expect(await page.getSnapshot()).toBe(first);

  await linkIndex.noteWritten(at("110.md"), `A line above\n${text("111")}`);
  const second = await page.getSnapshot();
  expect(inOrder(second && deserializeLinkIndex(second))).toEqual(inOrder(linkIndex.snapshot));
  // The files are numbered from 0, so "110.md" has place 10. No file has come or gone, so the
  // paths needn't be sent again.
  expect(page.takePortions()).toMatchObject([{ paths: null, files: [{ place: 10 }] }]);
  // Had the backlinks of "111.md" or the list of the tag been rebuilt, their keys would show up
  // here too.
  expect(newKeys(first, second)).toEqual([at("110.md")]);

  page.reconnect();
  // Everything crosses once more, yet it says nothing new, so the page's end must hand out the
  // very snapshot it had.
  expect(await page.getSnapshot()).toBe(second);
  expect(page.takePortions().length).toBeGreaterThan(2);
});

test("knows a saved note's links at once, though the watcher has told of the write before", async () => {
  await write("Boaz.md", "");
  await write("Ruth.md", "");
  const watcher = new EventEmitter();
  await linkIndex.start(study, watcher);
  vi.useFakeTimers({ toFake: ["setTimeout"] }); // what is put off for a moment never comes
  try {
    const isUpdated = new Promise<void>((resolve) => linkIndex.onUpdated(resolve));
    await saveNote(at("Ruth.md"), "[[Boaz]]");
    // This only sets the debounce timer, which is faked, so the update awaited next can come from
    // nothing but the save.
    watcher.emit("change", at("Ruth.md"));
    await isUpdated;
  } finally {
    vi.useRealTimers();
  }
  expect(linkIndex.getBacklinks(at("Boaz.md"))).toHaveLength(1);
});

test("looks again at a saved note, as another program may have written after it", async () => {
  await write("Ruth.md", "#theirs");
  const watcher = new EventEmitter();
  await linkIndex.start(study, watcher);
  watcher.emit("change", at("Ruth.md"));
  // Indexes "#ours" without touching the disk and leaves the look that the event has put off. That
  // look then reads "#theirs"; if it were cancelled here, the index would stay wrong.
  await linkIndex.noteWritten(at("Ruth.md"), "#ours");
  await vi.waitFor(() => expect(linkIndex.getTags()).toEqual(["theirs"]), LONGEST_WAIT_MS);
});

test("an index that someone holds stays as it was", async () => {
  await write("Ruth.md", "[[Boaz]] #gleaning");
  await write("Boaz.md", "");
  await linkIndex.start(study, new EventEmitter());
  const page = openPage();
  const held = [
    linkIndex.snapshot,
    deserializeLinkIndex((await page.getSnapshot()) as LinkIndexSnapshot),
  ];
  // Cloned deeply, since a list changed in place would otherwise change in the expectation as well
  // and go unnoticed.
  const said = held.map((index) => structuredClone(inOrder(index)));
  await linkIndex.noteWritten(at("Ruth.md"), "[[Ruth]] #harvest");
  await linkIndex.noteWritten(at("Naomi.md"), "[[Boaz]]");
  await page.getSnapshot();
  expect(held.map(inOrder)).toEqual(said);
});

test("takes in what is saved while the first build runs", async () => {
  await write("Ours.md", "");
  await write("Theirs.md", "");
  await write("Slow.md", "");
  const watcher = new EventEmitter();
  let letGo = () => {};
  // The promise keeps the turn of this note until letGo is called. readFound waits for the same
  // turn, so the first build can't end before that.
  const isHeld = inTurn(at("Slow.md"), () => new Promise<void>((resolve) => (letGo = resolve)));
  const isBuilt = linkIndex.start(study, watcher);
  await sleep(200); // the other notes have been read
  expect(linkIndex.isReady).toBe(false);
  expect(linkIndex.getTags()).toEqual([]);

  // The build has already read both notes as empty. What is told now queues behind it, so that its
  // older look doesn't have the last word.
  await saveNote(at("Ours.md"), "#ours");
  await write("Theirs.md", "#theirs");
  watcher.emit("change", at("Theirs.md"));
  letGo();
  await Promise.all([isHeld, isBuilt]);
  await vi.waitFor(() => expect(linkIndex.getTags()).toEqual(["ours", "theirs"]), LONGEST_WAIT_MS);
});

test("looks once at a burst of changes, and at nothing that it does not index", async () => {
  await write("Ruth.md", "");
  const watcher = new EventEmitter();
  await linkIndex.start(study, watcher);
  const heard = vi.fn();
  const endHearing = linkIndex.onUpdated(heard);
  // None gets past #findPlace: the first fails by its kind, the others by a part of their path
  // within the study, ".." included.
  for (const path of ["map.pdf", ".quillmarsh/a.md", "node_modules/b.md", "../c.md"]) {
    watcher.emit("add", at(path));
  }
  await linkIndex.noteWritten(at(".quillmarsh/a.md"), "#hidden");
  // A true restart would go through stop(), which notifies subscribers, so `heard` would have been
  // called.
  await linkIndex.start(study, watcher); // it is ready already
  await sleep(300);
  expect(heard).not.toHaveBeenCalled();

  for (let i = 0; i < 10; i++) watcher.emit("change", at("Ruth.md"));
  await vi.waitFor(() => expect(heard).toHaveBeenCalled(), LONGEST_WAIT_MS);
  // Longer than the debounce of 200 ms, so a second look at the burst would have shown itself by
  // now.
  await sleep(300);
  expect(heard).toHaveBeenCalledOnce();
  endHearing();
});

test("a changed file counts under the path at which a walk finds it, and under no other", async () => {
  await write("a/Ruth.md", "");
  // Node heeds the type "junction" on Windows alone, where it links a folder by its absolute path.
  await symlink(at("a"), at("b"), "junction");
  const watcher = new EventEmitter();
  await linkIndex.start(study, watcher);
  await write("a/Ruth.md", "#ruth");
  // lstat finds a plain file under both paths, as it follows a link in the folder part. Only the
  // real path shows that the second is no place of its own.
  for (const path of ["a/Ruth.md", "b/Ruth.md"]) watcher.emit("change", at(path));
  await vi.waitFor(() => expect(linkIndex.getByTag("ruth")).toEqual([at("a/Ruth.md")]));
});

test("ends as last asked, however starts and stops overlap", async () => {
  await write("Ruth.md", "#ruth");
  const other = await makeTemporaryFolder();
  const service = new LinkIndexService();
  const [watcher, otherWatcher] = [new EventEmitter(), new EventEmitter()];
  // The service listens to the watcher of its current study and to no other, so the listeners tell
  // which start has won.
  const isReadyOn = () => [watcher, otherWatcher].map((one) => one.listenerCount("change") > 0);

  await Promise.all([service.start(study, watcher), service.start(other, otherWatcher)]);
  expect([service.getTags(), isReadyOn()]).toEqual([[], [false, true]]);

  const starting = service.start(study, watcher);
  await sleep(1);
  await Promise.all([starting, service.stop()]);
  expect([service.snapshot, isReadyOn()]).toEqual([null, [false, false]]);

  // Each call runs up to its first wait before the next begins, so the stop and the second start
  // each abort the session before them.
  await Promise.all([
    service.start(other, otherWatcher),
    service.stop(),
    service.start(study, watcher),
  ]);
  expect([service.getTags(), isReadyOn()]).toEqual([["ruth"], [true, false]]);
});

test("leaves a study whose disk doesn't answer", async () => {
  await write("Ruth.md", "#ruth");
  void inTurn(at("Ruth.md"), () => new Promise(() => {})); // as long as somebody else waits for it
  const service = new LinkIndexService();
  void service.start(study, new EventEmitter());
  await sleep(50);
  const other = await makeTemporaryFolder();
  await writeFile(join(other, "Acts.md"), "#acts");
  // Resolves only because leaving a study brings a new queue: in the old one this build would wait
  // forever behind the stuck read.
  await service.start(other, new EventEmitter());
  expect(service.getTags()).toEqual(["acts"]);
});

test.skipIf(process.platform === "win32")(
  "reads every note of a study that has more of them than files may be open",
  async () => {
    for (let i = 0; i < 600; i++) await write(`${i}.md`, `#tag${i}`);
    const script = at("index.ts");
    await writeFile(
      script,
      `import { spawnSync } from "node:child_process";
import { EventEmitter } from "node:events";
      import { linkIndex } from ${JSON.stringify(join(import.meta.dirname, "service"))};
      await linkIndex.start(process.argv[2], new EventEmitter());
      console.log(linkIndex.getTags().length);`,
    );
    const args = [process.execPath, "scripts/run.mjs", script, study];
    // The limit holds for this shell and what it turns into through `exec`, not for the test
    // runner. The second "bash" fills `$0`, so that `$@` starts with Node's path.
    const { stdout, stderr } = spawnSync(
      "bash",
      ["-c", 'ulimit -n 200; exec "$@"', "bash", ...args],
      {
        encoding: "utf8",
      },
    );
    // A failed read leaves a note without its meta and so without its tag, which would lower the
    // count. The second argument shows the child's errors when the check fails.
    expect(stdout, stderr).toBe("600\n");
  },
);
