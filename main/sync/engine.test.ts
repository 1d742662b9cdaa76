import {
  cp,
  mkdir,
  readdir,
  readFile,
  rename,
  rm,
  rmdir,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { basename, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { toSlashes } from "../../shared/paths";
import type { SyncEvent } from "../../shared/sync";
import { oddDisk } from "../../test/harness/odd-disk";
import { type StandInService, startSyncServer } from "../../test/harness/sync-server";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { listForFileImpl } from "../recovery/browsing";
import { pruneAll, takeSnapshot } from "../recovery/snapshots";
import { askAccount, getCachedCreds, setCachedCreds, signIn, socketAddressOf } from "./account";
import { isConflictCopy } from "./conflict-names";
import { subscribeEvent } from "./engine-events";
import { getEngineStatus, resumeSync, startEngine, stopAllEngines, stopEngine } from "./registry";
import { createStudy } from "./service-client";
import { getOrCreateConfig, writeConfig } from "./study-files";
import { syncStatesSettled } from "./synced-folders";
import { GrowingWaits } from "./waits";

// Vitest moves this above the imports, so the factory has to load the harness by itself. The file
// functions that the tests import from this module are the wrapped ones, too.
vi.mock("node:fs/promises", async (load) => {
  const { actLikeOddDisk } = await import("../../test/harness/odd-disk");
  return actLikeOddDisk(await load());
});
// Credentials go to a keychain in memory, not to that of the machine which runs the tests.
vi.mock("@napi-rs/keyring", () => import("../../test/harness/memory-keychain"));

let folder: string;
let service: StandInService;
let studyId: string;
/**
 * Some tests set it to another folder when the study has moved, as `expectEverywhere` reads
 * whatever it names at that moment.
 */
let laptop: string;
let desktop: string;

beforeEach(async () => {
  // The engine logs the failures that the tests bring about.
  vi.spyOn(console, "error").mockImplementation(() => {});
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: join(folder, "user data"), documents: folder, resources: folder });
  service = await startSyncServer();
  const { address } = service;
  // One sign-in serves both machines. An engine does no work while the cached credentials are
  // missing or belong to another service than its study's.
  const account = await signIn(address, socketAddressOf(address), "ruth@example.org", "lamb");
  studyId = (await createStudy(account, "Ruth")).id;
  laptop = await makeStudy("laptop");
  desktop = await makeStudy("desktop");
});

afterEach(async () => {
  // Before the rest is put back, as an engine still at work would meet the changed disk,
  // credentials and clock.
  await stopAllEngines();
  // The object is shared by all tests of this file, so a switch left on would reach the next one.
  oddDisk.ignoresCase = false;
  setCachedCreds(null);
  vi.restoreAllMocks();
});

/** A study's folder on one machine. All are in the same account. */
async function makeStudy(name: string): Promise<string> {
  const root = join(folder, name);
  await mkdir(root);
  const config = await getOrCreateConfig(root);
  const { address: apiBaseUrl } = service;
  const syncServerUrl = socketAddressOf(apiBaseUrl);
  // The device ids have to differ: an engine may pass over an event with its own id as the echo of
  // a change it has sent.
  const link = { enabled: true, studyId, apiBaseUrl, syncServerUrl, deviceId: name };
  await writeConfig(root, { ...config, ...link });
  return root;
}

/**
 * A folder whose name ends in ".md" is listed as well and can't be read as a file, so this fails
 * while there is one.
 */
async function readNotes(root: string): Promise<Record<string, string>> {
  const paths = (await readdir(root, { recursive: true })).filter((path) => path.endsWith(".md"));
  const notes = paths.map(async (path) => [
    toSlashes(path),
    await readFile(join(root, path), "utf8"),
  ]);
  // Sorted by path, as some tests compare the bare list of keys, where order counts.
  return Object.fromEntries((await Promise.all(notes)).sort());
}

function notesThere(): Record<string, string> {
  // A study that the service doesn't have gives an empty record, just as one without notes does.
  return Object.fromEntries(Array.from(service.studies.get(studyId)?.notes.list() ?? []).sort());
}

/** All notes that are everywhere in the end, conflict copies aside. */
async function expectEverywhere(notes: Record<string, string>): Promise<void> {
  // Conflict copies are left out for the folders only. One that got to the service would fail
  // here.
  await expect.poll(notesThere).toEqual(notes);
  for (const root of [laptop, desktop]) {
    await expect
      .poll(
        async () => {
          const here = Object.entries(await readNotes(root));
          return Object.fromEntries(here.filter(([path]) => !isConflictCopy(path)));
        },
        { message: `on the ${basename(root)}` },
      )
      .toEqual(notes);
  }
}

test("a note that is written, moved or deleted on one machine is so on the other", async () => {
  // The watcher passes over files that are there when it opens, so only the engine's first look at
  // everything can find this one.
  await writeFile(join(laptop, "Ruth.md"), "written before");
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere({ "Ruth.md": "written before" });

  await mkdir(join(desktop, "Topics/Grace"), { recursive: true });
  await writeFile(join(desktop, "Topics/Grace/Boaz.md"), "gleaning");
  await expectEverywhere({ "Ruth.md": "written before", "Topics/Grace/Boaz.md": "gleaning" });

  await rename(join(laptop, "Topics/Grace"), join(laptop, "Topics/Mercy"));
  await rm(join(laptop, "Ruth.md"));
  await expectEverywhere({ "Topics/Mercy/Boaz.md": "gleaning" });
  // The folder that has lost its last note has to go, too. An empty "Grace" would show up here.
  expect(await readdir(join(desktop, "Topics"))).toEqual(["Mercy"]);
  expect(getEngineStatus(desktop)).toMatchObject({ phase: "connected", errorMessage: null });
});

test("a folder's new capital letter comes with its notes, though one was changed elsewhere meanwhile", async () => {
  oddDisk.ignoresCase = true;
  await mkdir(join(laptop, "Sermons"));
  for (const name of ["Boaz.md", "Ruth.md"]) await writeFile(join(laptop, "Sermons", name), "old");
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere({ "Sermons/Boaz.md": "old", "Sermons/Ruth.md": "old" });
  await rename(join(laptop, "Sermons"), join(laptop, "sermons"));
  await writeFile(join(desktop, "Sermons/Ruth.md"), "new"); // and sent before the old name has gone
  // The laptop's renamed file brings the old text under the new name, and that is what both sides
  // settle on.
  await expectEverywhere({ "sermons/Boaz.md": "old", "sermons/Ruth.md": "old" });
  // All ordinary notes were just found to be "old", so this text can only be in a conflict copy.
  expect(Object.values(await readNotes(desktop))).toContain("new");
});

test("a note gives way to a folder of its name", async () => {
  await writeFile(join(laptop, "Ruth.md"), "old");
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere({ "Ruth.md": "old" });
  await rm(join(laptop, "Ruth.md"));
  await mkdir(join(laptop, "Ruth.md"));
  await writeFile(join(laptop, "Ruth.md/Boaz.md"), "new");
  await expect.poll(notesThere).toEqual({ "Ruth.md/Boaz.md": "new" });
  // `expectEverywhere` would try to read the folder "Ruth.md" as a note. Until the desktop has
  // made way, reading fails and counts as an empty text.
  await expect
    .poll(() => readFile(join(desktop, "Ruth.md/Boaz.md"), "utf8").catch(() => ""))
    .toBe("new");
});

test("what happened without a network finds its place, both texts of one note side by side", async () => {
  await writeFile(join(laptop, "Ruth.md"), "old");
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere({ "Ruth.md": "old" });

  const connect = service.cutNetwork();
  await writeFile(join(laptop, "Ruth.md"), "old and laptop");
  await writeFile(join(desktop, "Ruth.md"), "old and desktop");
  await writeFile(join(desktop, "Boaz.md"), "new");
  // The desktop has noticed by now that it can't get through, so the network doesn't return before
  // anything was tried.
  await expect.poll(() => getEngineStatus(desktop).errorMessage).not.toBeNull();
  await connect();
  // Either machine may be the first to get through, and its text becomes the note.
  const oneOfBoth = expect.stringMatching(/^old and (laptop|desktop)$/);
  await expect.poll(notesThere).toEqual({ "Boaz.md": "new", "Ruth.md": oneOfBoth });
  await expect
    .poll(async () => {
      // Both machines' notes are taken together, as the text that came second need only be kept on
      // one of them. Further texts, such as "new", do no harm.
      const texts = await Promise.all([laptop, desktop].map(readNotes));
      return texts.flatMap((notes) => Object.values(notes)).sort();
    })
    .toEqual(expect.arrayContaining(["old and desktop", "old and laptop"]));
  // Whichever text has won, both folders have to agree with the service on it.
  await expectEverywhere(notesThere());
});

test("machines that have stopped for lost notes go on when one of these is back, and delete none", async () => {
  await writeFile(join(laptop, "Boaz.md"), "old");
  await writeFile(join(laptop, "Ruth.md"), "old");
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere({ "Boaz.md": "old", "Ruth.md": "old" });
  await stopAllEngines();
  const notes = service.studies.get(studyId)?.notes;
  notes?.loseAll();
  for (const root of [laptop, desktop]) {
    await startEngine(root);
    // Each engine ends by itself here, since an empty service looks the same as one where all
    // notes were deleted.
    await expect.poll(() => getEngineStatus(root).errorMessage).toContain("none of this study's");
  }
  // One note from a third device is enough: the halted engines ask now and then whether the notes
  // are still lost, and begin anew when they aren't.
  notes?.answer({ method: "PUT", path: "Ruth.md", deviceId: "tablet", content: "old" });
  for (const root of [laptop, desktop]) {
    // The waits between these questions grow, so this may take longer than a poll lasts by
    // default.
    await expect.poll(() => getEngineStatus(root).phase, { timeout: 10_000 }).toBe("connected");
  }
  // "Boaz.md" never came back to the service by itself. The machines have to upload it again, not
  // take its absence for a deletion.
  await expectEverywhere({ "Boaz.md": "old", "Ruth.md": "old" });
});

test("a stopped engine finds at its start what it has missed", async () => {
  await startEngine(laptop);
  await startEngine(desktop);
  await writeFile(join(laptop, "Ruth.md"), "old");
  await writeFile(join(laptop, "Boaz.md"), "old");
  await expectEverywhere({ "Boaz.md": "old", "Ruth.md": "old" });
  await stopEngine(desktop);
  await rm(join(laptop, "Boaz.md"));
  await writeFile(join(desktop, "Ruth.md"), "new");
  // The laptop's deletion has to be at the service before the desktop starts, or it would be no
  // missed change.
  await expect.poll(notesThere).toEqual({ "Ruth.md": "old" });
  // The desktop's first requests are refused, so it has to renew its credentials on the way. The
  // last line checks that this has signed nobody out.
  service.expireTokens();
  await startEngine(desktop);
  await expectEverywhere({ "Ruth.md": "new" });
  expect(getCachedCreds()).not.toBeNull();
});

test.each(["", "\0\0\0"])(
  "a record that says %j begins anew, and deletes nothing",
  async (damage) => {
    await writeFile(join(laptop, "Ruth.md"), "old");
    await startEngine(laptop);
    // Until it has the service's answer, the record stays in memory.
    const sent = { lastSyncedAt: expect.any(String), pendingPushes: 0 };
    await expect.poll(() => getEngineStatus(laptop)).toMatchObject(sent);
    await stopEngine(laptop);
    // Stopping doesn't wait for the record to be closed. A late write would replace the damage
    // made below.
    await syncStatesSettled();
    await writeFile(join(laptop, ".quillmarsh/sync-state.json"), damage); // as a power cut leaves it
    const news: SyncEvent[] = [];
    const end = subscribeEvent((event) => void (event.type === "notice" && news.push(event)));
    await startEngine(laptop);
    await startEngine(desktop);
    await expectEverywhere({ "Ruth.md": "old" });
    // Just one notice: the desktop starts here for the first time, and having no record yet isn't
    // damage.
    expect(news.map(({ detail }) => detail)).toEqual([expect.stringContaining("compared anew")]);
    end();
  },
);

test("notes whose names this machine can't have are told in one notice", async () => {
  const put = (path: string) =>
    service.studies.get(studyId)?.notes.answer({ method: "PUT", path, deviceId: "x", content: "" });
  const news: SyncEvent[] = [];
  const end = subscribeEvent((event) => void (event.type === "notice" && news.push(event)));
  // The laptop's own note with such a name. It must cause no notice, as the advice to rename it on
  // another machine would be wrong.
  await writeFile(join(laptop, "Q: mine.md"), "");
  put("Q: why.md");
  await startEngine(laptop);
  await expect.poll(() => news).toHaveLength(1);
  expect(news[0]).toMatchObject({
    path: "Q: why.md",
    detail: expect.stringMatching(/^“Q: why” from/),
  });
  // 4 × 70 letters and the ending make 283 characters, more than the 255 that common file systems
  // allow for a name.
  put(`${"long".repeat(70)}.md`);
  await stopEngine(laptop);
  // A new engine knows of no unfit names yet, so it counts them from the start: the first by name,
  // the other as "1 more".
  await startEngine(laptop);
  const detail = expect.stringMatching(/^“Q: why” and 1 more from/);
  // Each further name brings a new notice with a higher number, so the latest one counts.
  await expect.poll(() => news.at(-1)).toMatchObject({ path: "Q: why.md", detail });
  // Such names are told as notices and leave no error in the status.
  await expect
    .poll(() => getEngineStatus(laptop))
    .toMatchObject({ phase: "connected", pendingPushes: 0 });
  end();
});

test("a note whose place something else keeps is told, too, and comes when that has gone", async () => {
  vi.spyOn(GrowingWaits.prototype, "areLong", "get").mockReturnValue(true); // as after half a minute
  const news: SyncEvent[] = [];
  const end = subscribeEvent((event) => void (event.type === "notice" && news.push(event)));
  await mkdir(join(laptop, "Ruth.md"));
  service.studies
    .get(studyId)
    ?.notes.answer({ method: "PUT", path: "Ruth.md", deviceId: "tablet", content: "new" });
  await startEngine(laptop);
  await expect.poll(() => news.map(({ path }) => path)).toEqual(["Ruth.md"]);
  // The watcher tells of the folder's end, and the engine looks at everything again about a second
  // later.
  await rmdir(join(laptop, "Ruth.md"));
  await expect.poll(() => readNotes(laptop)).toEqual({ "Ruth.md": "new" });
  end();
});

test("a study that is opened without a network syncs as soon as there is one", async () => {
  setCachedCreds(null); // as after a restart
  const connect = service.cutNetwork();
  await resumeSync(laptop);
  await writeFile(join(laptop, "Ruth.md"), "new");
  await expect.poll(() => getEngineStatus(laptop).errorMessage).not.toBeNull();
  await connect();
  await expect.poll(notesThere).toEqual({ "Ruth.md": "new" });
});

test("notes whose time is the one of the last sync aren't read again", async () => {
  const writeRuth = async (text: string) => {
    await writeFile(join(laptop, "Ruth.md"), text);
    // Both texts get the same time though their lengths differ, 3 and 9 characters, so it shows
    // that the time alone decides.
    await utimes(join(laptop, "Ruth.md"), 1_767_000_000, 1_767_000_000);
  };
  await writeRuth("old");
  await startEngine(laptop);
  await expect.poll(notesThere).toEqual({ "Ruth.md": "old" });
  await stopEngine(laptop);
  await writeRuth("unnoticed");
  // Its arrival proves that the new start has looked through the folder. Without it, the old text
  // of "Ruth.md" would prove nothing.
  await writeFile(join(laptop, "Boaz.md"), "new");
  await startEngine(laptop);
  await expect.poll(notesThere).toEqual({ "Boaz.md": "new", "Ruth.md": "old" });
});

test("what another program answers for the service deletes nothing", async () => {
  await startEngine(laptop);
  await startEngine(desktop);
  await writeFile(join(laptop, "Ruth.md"), "old");
  await writeFile(join(laptop, "Boaz.md"), "old");
  await expectEverywhere({ "Boaz.md": "old", "Ruth.md": "old" });
  // Taken at its word, this status would say that a note is gone, and the local file might be
  // deleted for it.
  service.faults.status = 404;
  for (const text of ["new", "newer"]) {
    await writeFile(join(laptop, "Ruth.md"), text);
    // A write takes about 700 ms to be sent: 200 until the file is stable and 500 of debounce.
    await sleep(1000); // it has been tried
  }
  await rm(join(laptop, "Boaz.md"));
  // Deletions wait for a second without another one, so this one has been tried as well.
  await sleep(1500);
  service.faults.status = undefined;
  // What was done during the fault has to arrive after it, both the latest text and the deletion.
  await expectEverywhere({ "Ruth.md": "newer" });
  expect(Object.keys(await readNotes(laptop))).toEqual(["Ruth.md"]);

  // Now the service itself answers, and the study is really gone. Even then the local note has to
  // stay.
  service.studies.delete(studyId);
  for (const text of ["last", "very last"]) {
    await writeFile(join(laptop, "Ruth.md"), text);
    await sleep(1000);
  }
  await expect.poll(() => getEngineStatus(laptop).errorMessage).toContain("have this study");
  expect(await readNotes(laptop)).toEqual({ "Ruth.md": "very last" });
});

test("what the socket misses while all notes are being compared is caught up afterwards", async () => {
  const notes = service.studies.get(studyId)?.notes;
  const put = (path: string) =>
    notes?.answer({ method: "PUT", path, deviceId: "tablet", content: "new" });
  put("Ruth.md");
  await startEngine(laptop);
  // Polled closely, to catch the first comparison while it is still fetching notes. The list it
  // works from has been made by then.
  await expect.poll(() => service.requests, { interval: 5 }).toContain("GET Ruth.md");
  service.faults.delayMs = 3000;
  await writeFile(join(laptop, "Naomi.md"), "new");
  service.endSockets();
  // No socket is open to tell of this note, and it is too late for the list of the running
  // comparison. Only another comparison can find it.
  put("Boaz.md");
  // The name stands in an array, as the dot in a plain string would divide it into two keys.
  await expect.poll(notesThere).toHaveProperty(["Naomi.md"]);
  service.faults.delayMs = 0;
  await expect.poll(() => readNotes(laptop)).toHaveProperty(["Boaz.md"]);
});

test("what the socket misses in a second break comes soon, on a slow network and with the clock set back", async () => {
  const put = (path: string) =>
    service.studies
      .get(studyId)
      ?.notes.answer({ method: "PUT", path, deviceId: "tablet", content: "new" });
  // Kept from before the spy, which would otherwise call itself.
  const { now } = Date;
  // This makes a listing seem slow. Twenty times 300 ms would be a rest of 6 seconds, but the
  // engine also caps it at 20 ms for each known note.
  service.faults.delayMs = 300;
  await startEngine(laptop);
  for (const path of ["Ruth.md", "Boaz.md"]) {
    await expect.poll(() => getEngineStatus(laptop).phase).toBe("connected");
    await sleep(1500); // until all notes have been compared
    service.endSockets();
    // The note has to be put while there is no socket, or its event would bring it at once.
    await expect.poll(() => getEngineStatus(laptop).phase).toBe("offline");
    put(path);
    await expect.poll(() => readNotes(laptop), { timeout: 10_000 }).toHaveProperty([path]);
    // An hour back, from the second break on. The time of the last catch-up then lies in the
    // future, and without its upper limit the engine's wait would last that hour.
    if (path === "Ruth.md") vi.spyOn(Date, "now").mockImplementation(() => now() - 3_600_000);
  }
});

test("a request from before a break of the network holds nothing up", async () => {
  await startEngine(laptop);
  await expect.poll(() => getEngineStatus(laptop).phase).toBe("connected");
  service.faults.isSilent = true;
  await writeFile(join(laptop, "Ruth.md"), "old");
  await sleep(1500); // it is on its way
  const { now } = Date;
  vi.spyOn(Date, "now").mockImplementation(() => now() + 60_000); // the machine has slept
  service.faults.isSilent = false;
  // When the socket returns, the engine gives up old requests and looks again at what is left.
  // Otherwise the unanswered one would still hold up its note.
  service.endSockets();
  await expect.poll(notesThere).toEqual({ "Ruth.md": "old" });
});

test("a study that goes file by file is deleted nowhere, whatever is tried again meanwhile", async () => {
  const names = ["1", "2", "3", "4", "5", "6"].map((chapter) => `Romans ${chapter}.md`);
  for (const name of names) await writeFile(join(laptop, name), "old");
  // It also leaves the engine something to retry while the files go, and a retry must not send the
  // deletions early.
  await mkdir(join(laptop, "Ruth.md")); // so the note of this name can't come
  service.studies
    .get(studyId)
    ?.notes.answer({ method: "PUT", path: "Ruth.md", deviceId: "tablet", content: "new" });
  await startEngine(laptop);
  await expect.poll(() => Object.keys(notesThere())).toEqual([...names, "Ruth.md"]);
  for (const name of names) {
    await rm(join(laptop, name));
    // Less than the second after which deletions are looked at, so each file puts that look off
    // again, and the folder itself has gone before it comes.
    await sleep(500);
  }
  await rm(laptop, { recursive: true });
  await sleep(1500);
  expect(service.requests.filter((request) => request.startsWith("DELETE"))).toEqual([]);
});

test("notes that others take the place of, all at once, are deleted nowhere", async () => {
  const names = Array.from({ length: 12 }, (_, i) => `Romans ${i + 1}.md`);
  const notes = Object.fromEntries(names.map((name) => [name, "old"]));
  for (const name of names) await writeFile(join(laptop, name), "old");
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere(notes);
  await sleep(1500); // until all notes have been compared
  for (const name of names) await rm(join(laptop, name));
  // These are due to be sent while the look for deletions is still waiting. Sent one by one, they
  // would count as notes left in the study, and it would no longer seem to have lost all. So the
  // engine looks at everything at once.
  for (const name of names) await writeFile(join(laptop, `Earlier ${name}`), "other");
  await expect.poll(() => getEngineStatus(laptop).errorMessage).toContain("No note of this study");
  // Neither the deletions nor the new notes have got to the service.
  expect(notesThere()).toEqual(notes);
});

test("another study that takes a folder's place neither deletes notes nor gives its own away", async () => {
  await writeFile(join(laptop, "Ruth.md"), "old");
  await writeFile(join(laptop, "Boaz.md"), "old");
  const other = await makeStudy("other");
  const config = await getOrCreateConfig(other);
  const account = askAccount(service.address);
  const { id } = await createStudy(account, "Other");
  // `makeStudy` links each folder to the shared study, so this one is given its own here.
  await writeConfig(other, { ...config, studyId: id });
  await writeFile(join(other, "Ruth.md"), "of the other study");
  await startEngine(laptop);
  await expect.poll(notesThere).toEqual({ "Boaz.md": "old", "Ruth.md": "old" });
  await sleep(1500);
  await rename(laptop, join(folder, "earlier"));
  // The engine goes on with the same path, where another study's config now lies. It compares the
  // study ids before it works with the notes.
  await rename(other, laptop);
  await writeFile(join(laptop, "Naomi.md"), "of the other study");
  // Enough for the new note's 700 ms and for the second that deletions wait.
  await sleep(3000);
  expect(notesThere()).toEqual({ "Boaz.md": "old", "Ruth.md": "old" });
  expect(getEngineStatus(laptop)).toMatchObject({ phase: "error" });
  // Started anew, the engine takes its config from the folder and syncs the study that is there
  // now.
  await startEngine(laptop);
  const others = service.studies.get(id)?.notes;
  await expect.poll(() => others?.list().size).toBe(2);
  // "Boaz.md" was the first study's, so it must not come here.
  expect(Object.keys(await readNotes(laptop))).toEqual(["Naomi.md", "Ruth.md"]);
});

test("notes in a folder that can't be read any more are deleted nowhere, and stay for recovery", async () => {
  const notes = { "Ruth.md": "gleaning", "Sermons/Boaz.md": "old" };
  await mkdir(join(laptop, "Sermons"));
  for (const [path, text] of Object.entries(notes)) await writeFile(join(laptop, path), text);
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere(notes);
  await takeSnapshot(laptop, "Sermons/Boaz.md", "old");

  oddDisk.lockedFolder = join(laptop, "Sermons");
  await rm(join(laptop, "Ruth.md")); // so that it looks for others that have gone
  // The deletion of a note that could be seen to go is sent. The one in the locked folder is
  // merely out of sight.
  await expect.poll(notesThere).toEqual({ "Sermons/Boaz.md": "old" });
  await expect.poll(() => getEngineStatus(laptop).errorMessage).toMatch("EACCES");
  await pruneAll();
  // Pruning must not take a note that it can't read for one that has gone, and drop its snapshots.
  expect(await listForFileImpl(laptop, "Sermons/Boaz.md")).toMatchObject([{ preview: "old" }]);
  // The locked folder holds up neither the desktop nor the service. The laptop gets the change
  // once it can reach the folder again.
  await writeFile(join(desktop, "Sermons/Boaz.md"), "new");
  await expect.poll(notesThere).toEqual({ "Sermons/Boaz.md": "new" });
  oddDisk.lockedFolder = "";
  await expectEverywhere({ "Sermons/Boaz.md": "new" });
});

test("a copy syncs once its study has gone, and gets back what was deleted in it", async () => {
  const notes = { "Boaz.md": "old", "Ruth.md": "old" };
  for (const [path, text] of Object.entries(notes)) await writeFile(join(laptop, path), text);
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere(notes);
  await stopEngine(laptop);

  const copy = join(folder, "copy");
  // The record and the device id are copied along, so the copy's own changes would pass for the
  // laptop's.
  await cp(laptop, copy, { recursive: true });
  await rm(join(copy, "Ruth.md"));
  await writeFile(join(copy, "Boaz.md"), "new");
  await startEngine(copy);
  expect(getEngineStatus(copy)).toMatchObject({
    phase: "error",
    errorMessage: expect.stringContaining(`a copy of “${laptop}”`),
  });
  await writeFile(join(copy, "Naomi.md"), "new");
  await sleep(1500);
  // Neither the deletion nor the changes made in the copy have been sent.
  expect(notesThere()).toEqual(notes);
  expect(Object.keys(await readNotes(copy))).toEqual(["Boaz.md", "Naomi.md"]);

  await rm(laptop, { recursive: true });
  laptop = copy;
  await startEngine(copy);
  // What the copy lacks is fetched, not deleted, and the service's text of "Boaz.md" stands. Only
  // the note that the service didn't know is sent.
  await expectEverywhere({ "Boaz.md": "old", "Naomi.md": "new", "Ruth.md": "old" });
});

test.each([
  ["renamed", (from: string, to: string) => rename(from, to), { "Boaz.md": "new" }],
  [
    "reached by a link",
    (from: string, to: string) => symlink(from, to, "junction"),
    { "Boaz.md": "new" },
  ],
  [
    "moved to another disk, with a link in its old place",
    async (from: string, to: string) => {
      await cp(from, to, { recursive: true });
      await rm(from, { recursive: true });
      // Both paths now lead to the same folder. The link type matters on Windows only, where a
      // junction needs no special rights.
      await symlink(to, from, "junction");
    },
    { "Boaz.md": "old", "Ruth.md": "old" }, // compared anew
  ],
])("a study is no copy when it was %s", async (_way, move, left) => {
  const notes = { "Boaz.md": "old", "Ruth.md": "old" };
  for (const [path, text] of Object.entries(notes)) await writeFile(join(laptop, path), text);
  await startEngine(laptop);
  await startEngine(desktop);
  await expectEverywhere(notes);
  await stopEngine(laptop);
  // Done while the engine is stopped, so only the record can tell that this note was deleted, not
  // yet to come. Where the study is compared anew, it returns.
  await rm(join(laptop, "Ruth.md"));
  await writeFile(join(laptop, "Boaz.md"), "new");
  const moved = join(folder, "moved");
  await move(laptop, moved);
  laptop = moved;
  await startEngine(laptop);
  await expectEverywhere(left);
});

test("a study whose folder has gone is deleted nowhere", async () => {
  await startEngine(laptop);
  await startEngine(desktop);
  await writeFile(join(laptop, "Ruth.md"), "old");
  await expectEverywhere({ "Ruth.md": "old" });
  await cp(laptop, join(folder, "moved"), { recursive: true });
  await rm(laptop, { recursive: true });
  await sleep(200);
  // It comes before the engine's delayed look, so the study's folder exists again, but without its
  // notes. That must not pass for a study whose notes were all deleted.
  await mkdir(join(laptop, ".quillmarsh"), { recursive: true }); // by whoever still saves something
  await expect.poll(() => getEngineStatus(laptop).errorMessage).toContain("isn't there");
  expect(notesThere()).toEqual({ "Ruth.md": "old" });

  await rm(laptop, { recursive: true });
  await rename(join(folder, "moved"), laptop);
  // The failed look has closed the watcher, so nobody reports this change. A later retry finds the
  // folder back, opens a new watcher and compares all notes.
  await writeFile(join(laptop, "Ruth.md"), "back");
  await expectEverywhere({ "Ruth.md": "back" });
});
