/*
 * Puts the sync requests through answerRequest, as a page's calls would go, against a sync server
 * started for the test and real files in a temporary folder. The handlers are registered once,
 * while folders and server are new for each test. Engines work in the background, so the tests
 * poll the engine's status or the server's notes until a state is reached, and change files or
 * faults after that. The account and the running engines outlive a test's own variables, so they
 * are cleared afterwards, engines first.
 */
import { access, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { RequestCall, RequestName } from "../../shared/bridge-contract";
import type { SyncEvent } from "../../shared/sync";
import { type StandInService, startSyncServer } from "../../test/harness/sync-server";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { allHandlersReady, answerRequest } from "../frame/ipc";
import { listForFileImpl } from "../recovery/browsing";
import { setCachedCreds } from "./account";
import { buildConflictName } from "./conflict-names";
import { subscribeEvent } from "./engine-events";
import { registerSyncHandlers } from "./handlers";
import { sha256 } from "./reconcile";
import { getEngineStatus, resumeSync, stopAllEngines } from "./registry";

// Vitest lifts this call above the imports, so the modules that load the keychain package get the
// harness's module in its place, and a sign-in here doesn't touch the system's own keychain.
vi.mock("@napi-rs/keyring", () => import("../../test/harness/memory-keychain"));

let folder: string;
let study: string;
let service: StandInService;

beforeAll(() => {
  registerSyncHandlers();
  allHandlersReady();
});

beforeEach(async () => {
  // Several tests make the service fail on purpose, and the handlers log such failures.
  // restoreAllMocks gives the real console.error back.
  vi.spyOn(console, "error").mockImplementation(() => {});
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: join(folder, "user data"), documents: folder, resources: folder });
  study = join(folder, "Romans");
  await mkdir(study);
  service = await startSyncServer();
});

// The engines stop while the account is still there, and then the account goes. Without the
// sign-out, the test that expects "Not signed in" would depend on which test ran before it.
afterEach(async () => {
  await stopAllEngines();
  await ask("sync:sign-out");
  vi.restoreAllMocks();
});

/**
 * Ties arguments and result to the request's name by the contract's types. The sender's send drops
 * what it gets, so events are watched through subscribeEvent and not through this sender.
 */
function ask<Name extends RequestName>(name: Name, ...args: Parameters<RequestCall<Name>>) {
  return answerRequest({ send: () => {} }, name, args) as Promise<ReturnType<RequestCall<Name>>>;
}

function signIn(serverUrl = service.address) {
  return ask("sync:sign-in", { serverUrl, email: "ruth@example.org", password: "lamb" });
}

/** A study of eleven notes, so many that they can't all have been deleted on purpose. */
async function syncElevenNotes() {
  for (let i = 1; i <= 11; i++) await writeFile(join(study, `Romans ${i}.md`), `Chapter ${i}`);
  await signIn();
  await ask("sync:enable-sync", study, { createRemote: true });
  const [remote] = service.studies.values();
  // Two waits are needed: the notes have to be at the service, and the engine has to have settled.
  // A caller that deleted files earlier would test a first upload broken off, not a synced study.
  await expect.poll(() => remote?.notes.list().size).toBe(11);
  await expect.poll(() => getEngineStatus(study).phase).toBe("connected");
  if (!remote) throw new Error("There is no remote study");
  return remote;
}

test("a sign-in that the service takes no more is told, and the next one goes on", async () => {
  const news: SyncEvent[] = [];
  // Keeps just the events that need a person. The void makes the callback return nothing, whatever
  // the push gives.
  const end = subscribeEvent((event) => void (event.needsPerson && news.push(event)));
  await signIn();
  await ask("sync:enable-sync", study, { createRemote: true });
  await expect.poll(() => getEngineStatus(study).phase).toBe("connected");
  // A 503 shows in the status alone and news stays empty, while the 401 that follows adds one
  // event. The service's trouble may pass by itself, but a refused sign-in needs the person.
  service.faults.status = 503;
  await writeFile(join(study, "Romans 8.md"), "No condemnation");
  await expect.poll(() => getEngineStatus(study).errorMessage).toBe("listStudies failed");
  expect(news).toEqual([]);
  service.faults.status = 401;
  await expect.poll(() => news).toHaveLength(1);
  expect(news[0]?.detail).toContain("sign in again");
  service.faults.status = undefined;
  await signIn();
  const [remote] = service.studies.values();
  // No request is made for the study after the sign-in: signing in resumes the opened studies, and
  // so the note written during the fault still arrives.
  await expect.poll(() => remote?.notes.list().get("Romans 8.md")).toBe("No condemnation");

  await stopAllEngines();
  setCachedCreds(null); // as after a restart
  service.faults.status = 401;
  await resumeSync(study);
  // There is no poll here, so the second event must have been sent by the time resumeSync
  // resolves.
  expect(news).toHaveLength(2);
  end();
});

test("nothing goes anywhere without a sign-in", async () => {
  expect(await ask("sync:enable-sync", study, {})).toEqual({ ok: false, error: "Not signed in" });
  expect(await ask("sync:initial-upload", study)).toMatchObject({ ok: false, failed: 0 });
  expect(await ask("sync:pull-remote-study", "id", study)).toMatchObject({ ok: false, failed: 1 });
  // The refusals come before anything is written, so not even a settings folder appears in the
  // study.
  expect(await readdir(study)).toEqual([]);
  expect(await ask("sync:get-auth-state")).toMatchObject({ signedIn: false, serverUrl: null });
});

test("a study is linked to a new remote study of its name", async () => {
  // The slash at the end is cut off before the address is used, so both spellings mean the same
  // service.
  expect(await signIn(`${service.address}/`)).toEqual({ ok: true });
  const withoutId = await ask("sync:enable-sync", study);
  expect(withoutId).toEqual({ ok: false, error: "No remote study selected" });
  expect(await ask("sync:get-study-config", study)).toMatchObject({ enabled: false });
  // The refused call has already made settings with a device id. The successful one below must
  // keep that id and add the link to it.
  const { deviceId } = (await ask("sync:get-study-config", study)) ?? {};

  const enabled = await ask("sync:enable-sync", study, { createRemote: true });
  const [remote] = await ask("sync:list-remote-studies");
  expect(remote).toMatchObject({ name: "Romans", noteCount: 0 });
  expect(enabled).toEqual({ ok: true, studyId: remote?.id });
  const config = await ask("sync:get-study-config", study);
  expect(config).toMatchObject({ enabled: true, deviceId, studyId: remote?.id });
});

test("an upload takes all Markdown, and tells what the service has in another text", async () => {
  await writeFile(join(study, "Romans 1.md"), "one");
  await writeFile(join(study, "Romans 2.markdown"), "two");
  await writeFile(join(study, buildConflictName("Romans 1.md", "desk")), "a copy");
  await signIn();
  await ask("sync:enable-sync", study, { createRemote: true });
  // Stops the engine, so that the upload alone moves notes. The link stays in the settings, and
  // the upload needs nothing more.
  await ask("sync:disable-sync", study);
  const done = { ok: true, uploaded: 2, failed: 0, errors: [] };
  expect(await ask("sync:initial-upload", study)).toEqual(done);
  // Three files lie in the folder, but the conflict copy isn't counted, so 2 is right. The second
  // run gives 2 again: a note that the service already has in the same text counts as uploaded.
  expect(await ask("sync:initial-upload", study)).toEqual(done);

  const [remote] = service.studies.values();
  const request = { method: "DELETE", path: "Romans 2.markdown", deviceId: "desk" } as const;
  // The delete names the last synced text as its base, and the new text "other" then takes the
  // path. With "two and more" written here, both sides have left "two", so this note fails, Romans
  // 1.md counts as uploaded, and the local text stays.
  const baseHash = (await readState()).files["Romans 2.markdown"].lastSyncedHash;
  remote?.notes.answer({ ...request, baseHash });
  remote?.notes.answer({ ...request, method: "PUT", content: "other" });
  await writeFile(join(study, "Romans 2.markdown"), "two and more");
  const errors = [{ path: "Romans 2.markdown", message: "conflict during initial upload" }];
  expect(await ask("sync:initial-upload", study)).toMatchObject({ uploaded: 1, failed: 1, errors });
  expect(await readFile(join(study, "Romans 2.markdown"), "utf8")).toBe("two and more");
});

async function readState() {
  return JSON.parse(await readFile(join(study, ".quillmarsh/sync-state.json"), "utf8"));
}

test("settings that a power cut has spoilt are told, and replaced with the study's id", async () => {
  await signIn();
  const linked = await ask("sync:enable-sync", study, { createRemote: true });
  await stopAllEngines();
  // Two NUL characters are no JSON, so reading the settings fails although the file is there.
  await writeFile(join(study, ".quillmarsh/sync-config.json"), "\0\0");
  const news: SyncEvent[] = [];
  const end = subscribeEvent((event) => void (event.needsPerson && news.push(event)));
  await resumeSync(study);
  expect(news.map(({ detail }) => detail)).toEqual([expect.stringContaining("are damaged")]);
  end();
  const { studyId = "" } = linked.ok ? linked : {};
  // Giving the id matters: with damaged settings, enableSync goes on from default ones if it has
  // an id, and throws otherwise. The result must name the same remote study as before.
  expect(await ask("sync:enable-sync", study, { studyId })).toEqual(linked);
});

test("sync is switched on for a folder that is there, under its whole path", async () => {
  await signIn();
  const enable = (path: string) => ask("sync:enable-sync", path, { createRemote: true });
  expect(await enable(`${study}x`)).toEqual({
    ok: false,
    error: `There is no folder "${study}x".`,
  });
  expect(await enable("Romans")).toMatchObject({ ok: false });
  expect(await ask("sync:pull-remote-study", "id", "Romans")).toMatchObject({ ok: false });
  // Both paths were sent with createRemote, so a count of 0 shows that the folder is checked
  // before a study is made at the service.
  expect(service.studies.size).toBe(0);
});

test("a service that has lost all notes gets them back by an upload", async () => {
  const remote = await syncElevenNotes();
  await stopAllEngines();
  remote.notes.loseAll();
  // The service isn't empty, but its one note is none of the eleven. The engine must halt here
  // too, and not take the missing notes for deletions. The upload then brings 11 + 1 = 12.
  remote.notes.answer({ method: "PUT", path: "Ruth.md", deviceId: "desk", content: "new since" });
  await resumeSync(study);
  await expect
    .poll(() => getEngineStatus(study).errorMessage)
    .toContain("none of this study's notes");
  expect(getEngineStatus(study).phase).toBe("error");
  expect(await ask("sync:initial-upload", study)).toMatchObject({ ok: true, uploaded: 11 });
  expect(remote.notes.list().size).toBe(12);
  // The upload itself restarts a halted engine, so no further request is needed to leave the
  // error.
  await expect.poll(() => getEngineStatus(study).phase).toBe("connected");
});

test("a folder in which no note is left deletes none at the service", async () => {
  const remote = await syncElevenNotes();
  for (let i = 1; i <= 11; i++) await rm(join(study, `Romans ${i}.md`));
  await expect.poll(() => getEngineStatus(study).phase).toBe("error");
  expect(remote.notes.list().size).toBe(11);
});

test.each(["elsewhere", "here, without a network"])(
  "nor does it when a note is written %s before the service is asked",
  async (place) => {
    const remote = await syncElevenNotes();
    const connect = service.cutNetwork();
    if (place === "elsewhere") await stopAllEngines();
    for (let i = 1; i <= 11; i++) await rm(join(study, `Romans ${i}.md`));
    if (place === "elsewhere") {
      const request = { method: "PUT", path: "Romans 8.md", deviceId: "desk" } as const;
      // The base hash is that of the text the service holds, so the write passes as a plain edit.
      // It changes an existing note, and the count stays at 11.
      remote.notes.answer({ ...request, baseHash: sha256("Chapter 8"), content: "new" });
    } else {
      await writeFile(join(study, "Untitled.md"), "new");
      // While the network is cut there is no new state to poll for, hence a fixed wait.
      await sleep(2500); // it has been tried
    }
    await connect();
    await resumeSync(study);
    await expect
      .poll(() => getEngineStatus(study).errorMessage)
      .toContain("No note of this study is left");
    // Eleven means in one case that nothing was deleted, and in the other also that Untitled.md
    // wasn't sent.
    expect(remote.notes.list().size).toBe(11);
  },
);

test("a remote study comes into a folder that has notes, and replaces none", async () => {
  const remote = await syncElevenNotes();
  // Joined to the copy's folder, this path would lead to out.md one level above it. It has to fail
  // alone: the eleven other notes still come down.
  remote.notes.answer({ method: "PUT", path: "../out.md", deviceId: "x", content: "evil" });
  const copy = join(folder, "Copy");
  await mkdir(copy);
  await writeFile(join(copy, "Romans 1.md"), "my own");
  const result = await ask("sync:pull-remote-study", remote.id, copy);
  expect(result).toMatchObject({ downloaded: 11, failed: 1, errors: [{ path: "../out.md" }] });
  await expect(access(join(folder, "out.md"))).rejects.toThrow();
  // The service's text takes the note's name, and the text that was there moves to a conflict
  // copy, which the listing below finds.
  expect(await readFile(join(copy, "Romans 1.md"), "utf8")).toBe("Chapter 1");

  const [group] = await ask("sync:list-conflicts", copy);
  expect(group?.originalPath).toBe("Romans 1.md");
  const copyPath = group?.copies[0]?.path ?? "";
  expect(await readFile(join(copy, copyPath), "utf8")).toBe("my own");
});

test("a study that belongs to another service isn't sent there", async () => {
  const other = await startSyncServer();
  await signIn(other.address);
  await writeFile(join(study, "Romans 1.md"), "one");
  await ask("sync:enable-sync", study, { createRemote: true });
  await stopAllEngines();
  await signIn();
  // Emptied after the sign-in to the second service, so that what is counted is the traffic of the
  // resume and the upload.
  other.requests.length = 0;
  await resumeSync(study);
  expect(getEngineStatus(study).phase).toBe("idle");
  expect(await ask("sync:initial-upload", study)).toMatchObject({ ok: false, uploaded: 0 });
  expect(other.requests).toEqual([]);
});

test("each way to end a conflict keeps what it drops among the snapshots", async () => {
  await mkdir(join(study, ".quillmarsh"));
  // Months count from 0 here, so 4 is May. The four hours give four different names for copies of
  // one note.
  const copies = [1, 2, 3, 4].map((hour) =>
    buildConflictName("Ruth.md", "desk", new Date(Date.UTC(2026, 4, 1, hour))),
  );
  await writeFile(join(study, "Ruth.md"), "theirs");
  for (const copy of copies) await writeFile(join(study, copy), `mine ${copies.indexOf(copy) + 1}`);
  const [first = "", second = "", third = "", fourth = ""] = copies;

  // Step by step: "mine 1" replaces "theirs", which becomes a snapshot; "mine 2" is dropped into a
  // snapshot; the third and fourth copies become notes of their own, the fourth with a 1 because
  // the name is taken.
  await ask("sync:resolve-conflict", study, "Ruth.md", first, "keep-mine");
  await ask("sync:resolve-conflict", study, "Ruth.md", second, "keep-theirs");
  await ask("sync:resolve-conflict", study, "Ruth.md", third, "keep-both");
  await ask("sync:resolve-conflict", study, "Ruth.md", fourth, "keep-both");
  const texts = (await readdir(study)).filter((name) => name.endsWith(".md")).sort();
  // A space sorts before a full stop, so the numbered name comes first.
  expect(texts).toEqual(["Ruth (copy from desk) 1.md", "Ruth (copy from desk).md", "Ruth.md"]);
  expect(await readFile(join(study, "Ruth.md"), "utf8")).toBe("mine 1");
  const snapshots = await listForFileImpl(study, "Ruth.md");
  expect(snapshots.map(({ preview }) => preview).sort()).toEqual(["mine 2", "theirs"]);

  // The path names a real note, but not a conflict copy of it. With "keep-theirs" it would
  // otherwise be dropped as one.
  const wrong = ask("sync:resolve-conflict", study, "Ruth.md", "../Ruth.md", "keep-theirs");
  await expect(wrong).rejects.toThrow("no conflict copy");
});
