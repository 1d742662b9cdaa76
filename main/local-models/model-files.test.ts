/*
 * Runs the download, state and delete paths of both engines' models against a model hub on this
 * machine, with real files and settings in a temporary folder. Each test sets in
 * `hub.files.default` how the hub serves a file, starts a download, then compares three traces:
 * the broadcast events, the folder's contents and the stored settings. The environment variable
 * `HF_ENDPOINT` leads the requests to that hub, so it has to be set before a download begins.
 * Folder, hub and recorded events are renewed before each test.
 */
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rm, truncate, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ModelDownloadEvent } from "../../shared/transcription";
import { type StandInHub, startModelHub } from "../../test/harness/model-hub";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { installCustomGguf } from "../llama/hub-models";
import * as llamaChanges from "../llama/model-changes";
import * as llama from "../llama/models";
import { readSettingsFromDisk, updateSettings } from "../settings/store";
import * as whisper from "../transcription/models";

// With `spy` the real functions still run, and their calls are recorded for `events` to read.
vi.mock("../frame/windows", { spy: true });

const MODEL = "llama-3.2-3b";
const FILE = "Llama-3.2-3B-Instruct-Q4_K_M.gguf";

let userData: string;
let hub: StandInHub;

beforeEach(async () => {
  userData = await makeTemporaryFolder();
  setAppFolders({ userData, documents: userData, resources: userData });
  hub = await startModelHub();
  // The slash at the end is deliberate: `atMirror` has to cut it off, or the recorded request
  // paths would begin with two.
  vi.stubEnv("HF_ENDPOINT", `${hub.address}/`);
  vi.mocked(broadcast).mockClear();
});
afterEach(() => vi.unstubAllEnvs());

/**
 * Turns a failure into its message, so a test awaits one value: a string after a failure,
 * `undefined` after an arrival or a cancellation.
 */
const download = (id = MODEL) => llama.downloadModel(id).catch((error: Error) => error.message);
/**
 * A folder that doesn't exist counts as empty.
 */
const filesOf = (folder: string) => readdir(join(userData, folder)).catch(() => []);
/**
 * Takes the second argument of each broadcast since the last `mockClear`, whatever its channel.
 */
const events = () =>
  vi.mocked(broadcast).mock.calls.map(([, event]) => event as ModelDownloadEvent);
/**
 * A set keeps the order of first appearance, so start, progress, progress, error becomes "start
 * progress error", however many progress events the timing allowed.
 */
const kinds = () => Array.from(new Set(events().map(({ kind }) => kind))).join(" ");
const firstEvent = (kind: ModelDownloadEvent["kind"]) =>
  vi.waitFor(() => expect(events().map((event) => event.kind)).toContain(kind));

test("a model arrives, and the first one is in use from then on", async () => {
  hub.files.default = { sizeBytes: 3_000_000, hidesLength: true };
  // `ModelFiles.download` enters the id in its map before it first waits, so the second call finds
  // it there and returns without a request.
  const [first, second] = [download(), download()]; // the second changes nothing
  await Promise.all([first, second]);
  expect(hub.requests).toEqual([`/bartowski/Llama-3.2-3B-Instruct-GGUF/resolve/main/${FILE}`]);
  expect(events().filter(({ kind }) => kind !== "progress")).toEqual([
    { kind: "start", id: MODEL, totalBytes: 2_020_000_000 },
    { kind: "verify", id: MODEL },
    { kind: "done", id: MODEL, sizeBytes: 3_000_000 },
  ]);
  // The first piece is reported whatever the clock says, as the last report is set to minus
  // infinity. With the length hidden, the total falls back on the model's expected size, not the
  // 3,000,000 bytes that come.
  expect(events()[1]).toMatchObject({ kind: "progress", totalBytes: 2_020_000_000 });
  expect(await filesOf("llama-models")).toEqual([FILE]);
  expect((await readSettingsFromDisk()).llamaActiveModel).toBe(MODEL);

  // A second arrival leaves the choice alone: the active setting is filled only while it is empty.
  await download("gemma-2-2b");
  const { active, models } = await llama.getModelsState();
  expect(active).toBe(MODEL);
  expect(models.map(({ kind }) => kind)).toEqual(["present", "present", "absent", "absent"]);
});

test.each([
  ["refuses", { status: 404 }, /^Download failed \(404\) for Llama-3.2-3B/, "error"],
  [
    "breaks off",
    { sizeBytes: 9_000_000, breaksAt: 1_000_000 },
    /^The connection to 127\.0\.0\.1:\d+ broke off\. Please try again\.$/,
    "start progress error",
  ],
  [
    "breaks off without having said the length",
    { sizeBytes: 9_000_000, breaksAt: 1_000_000, hidesLength: true },
    /broke off/,
    "start progress error",
  ],
])("when the hub %s, nothing stays but the reason", async (_what, serving, message, told) => {
  // A refusal fails before "start" is told, a break only after the first progress. Neither reaches
  // "verify" or the step that makes a model active.
  hub.files.default = serving;
  expect(await download()).toMatch(message);
  expect(kinds()).toBe(told);
  expect(await filesOf("llama-models")).toEqual([]);
  expect((await readSettingsFromDisk()).llamaActiveModel).toBeNull();
});

test("a hub that can't be reached is named", async () => {
  // `fetch` refuses port 1 by itself, with a cause that has neither code nor host name, so the
  // message takes the host from the address. The failed lookup below brings its own code.
  vi.stubEnv("HF_ENDPOINT", "http://127.0.0.1:1");
  expect(await download()).toMatch(/^127\.0\.0\.1:1 can't be reached/);
  vi.stubEnv("HF_ENDPOINT", "http://nowhere.invalid");
  expect(await download()).toMatch(/^nowhere\.invalid can't be reached \(E\w+\)/);
});

test.each([
  ["that runs", { sizeBytes: 90_000_000, delayMs: 20 }, "progress"],
  ["that waits for an answer", { isSilent: true }, null],
])("a download %s can be cancelled", async (_what, serving, moment) => {
  hub.files.default = serving;
  const running = download();
  // The silent hub never lets "start" be told, so the arrived request is the sign that `fetch` is
  // waiting and the abort will hit it there.
  if (moment) await firstEvent("progress");
  else await vi.waitFor(() => expect(hub.requests).toHaveLength(1));
  llama.llamaFiles.cancelDownload(MODEL);
  // Cancelling is no failure: the promise resolves, and only the event tells of it.
  expect(await running).toBeUndefined();
  expect(events().at(-1)).toEqual({ kind: "cancelled", id: MODEL });
  expect(await filesOf("llama-models")).toEqual([]);
});

test("a voice model of which only a part has come is none", async () => {
  hub.files.default = { sizeBytes: 58_274_999 };
  const reason = "Only a part of ggml-tiny.bin has arrived. Please try again.";
  await expect(whisper.whisperFiles.download("tiny")).rejects.toThrow(reason);
  expect(await filesOf("whisper-models")).toEqual([]);

  // One byte decides: 58,274,999 is too small for this model and 58,275,000 is enough. The same
  // rule judges a finished download and a file found on disk.
  for (const [sizeBytes, kind] of [
    [58_274_999, "absent"],
    [58_275_000, "present"],
  ] as const) {
    await writeFile(join(userData, "whisper-models/ggml-tiny.bin"), "");
    // Lengthens the empty file to the wanted size, which spares writing 58 MB.
    await truncate(join(userData, "whisper-models/ggml-tiny.bin"), sizeBytes);
    expect((await whisper.statModelFile("tiny")).kind).toBe(kind);
  }
});

test("the first model that is there is in use while the chosen one is not", async () => {
  // No download runs here to create the folder. Empty files will do, since the size check for
  // these models lets them pass.
  await mkdir(join(userData, "llama-models"));
  for (const name of [FILE, "Phi-3.5-mini-instruct-Q4_K_M.gguf"]) {
    await writeFile(join(userData, "llama-models", name), "");
  }
  await llamaChanges.setActiveModel("phi-3.5-mini");
  expect((await llama.getModelsState()).active).toBe("phi-3.5-mini");
  await rm(join(userData, "llama-models/Phi-3.5-mini-instruct-Q4_K_M.gguf"));
  // The fallback is worked out at each reading and not stored, so the choice below still names the
  // missing model.
  expect((await llama.getModelsState()).active).toBe(MODEL);
  expect((await readSettingsFromDisk()).llamaActiveModel).toBe("phi-3.5-mini");
  await expect(llamaChanges.setActiveModel("phi-3.5-mini")).rejects.toThrow(
    "model not installed: phi-3.5-mini",
  );

  // Deleting works though the file is already gone, and it clears the stored choice. The event
  // says `null` even though another model is still there.
  await llamaChanges.deleteModel("phi-3.5-mini");
  expect(events().slice(-1)).toEqual([{ kind: "active-changed", id: null }]);
  await expect(whisper.setActiveModel("huge")).rejects.toThrow("unknown whisper model id: huge");
});

const CUSTOM = {
  repoId: "ruth/Gleaner-GGUF",
  filename: "gleaner-Q4_K_M.gguf",
  url: "https://huggingface.co/ruth/Gleaner-GGUF/resolve/main/gleaner-Q4_K_M.gguf",
  sizeBytes: 90_000_000,
  quantLabel: "Q4_K_M",
  displayName: "",
};

test("deleting a model from the hub ends its download, and nothing of it is left", async () => {
  hub.files.default = { sizeBytes: 90_000_000, delayMs: 20 };
  const { id } = await installCustomGguf(CUSTOM);
  // Installing returns while the file is still arriving; waiting for progress makes sure that the
  // deletion meets a running download.
  await firstEvent("progress");
  const [stored] = (await llama.getModelsState()).customModels;
  expect(stored).toMatchObject({
    id,
    displayName: "ruth/Gleaner-GGUF",
    filename: /^\w{16}\.gguf$/,
  });

  // Deletion aborts the download, then waits for its turn in the same queue. So "cancelled" has
  // been told and the partial file is gone before the model is struck from the settings.
  await llamaChanges.deleteModel(id);
  expect(events().at(-1)).toEqual({ kind: "cancelled", id });
  expect(await filesOf("llama-models")).toEqual([]);
  expect(await readSettingsFromDisk()).toMatchObject({
    llamaCustomModels: [],
    llamaActiveModel: null,
  });
  expect(await download(id)).toBe(`unknown llama model id: ${id}`);
});

test("what a crash has cut short goes at the next start", async () => {
  const folder = join(userData, "llama-models");
  await mkdir(folder);
  await writeFile(join(folder, `${FILE}.downloading`), "half");
  await writeFile(join(folder, "my own.gguf"), "whole");
  // The clearing runs in the background and `keepTidy` returns at once, hence the polling. Only
  // names with the ending of partial downloads go; a person's own file stays.
  llama.llamaFiles.keepTidy();
  await vi.waitFor(() => expect(existsSync(join(folder, `${FILE}.downloading`))).toBe(false));
  expect(await readFile(join(folder, "my own.gguf"), "utf8")).toBe("whole");
});

test("a change of the settings keeps what else stands there", async () => {
  await updateSettings((settings) => {
    settings.editorFontSize = 19;
  });
  // Above the 58,275,000 bytes that this model needs, so it counts as whole and becomes the active
  // one.
  hub.files.default = { sizeBytes: 60_000_000 };
  await whisper.whisperFiles.download("tiny");
  expect(await readSettingsFromDisk()).toMatchObject({
    editorFontSize: 19,
    transcriptionActiveModel: "tiny",
  });
  await whisper.deleteModel("tiny");
  expect(await readSettingsFromDisk()).toMatchObject({ transcriptionActiveModel: null });
});
