import { execFileSync } from "node:child_process";
import { copyFile, mkdir, readdir, readFile, truncate, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { TranscriptionJobEvent } from "../../shared/transcription";
import {
  canStandIn,
  installBuiltEngine,
  installStandIn,
  isEngineBuilt,
  NOT_BUILT,
} from "../../test/harness/engines";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { writeVoiceModel } from "../../test/harness/voice-model";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { cancelTranscription, transcribe } from "./jobs";
import { resolveFfmpegBinary } from "./transcoder";

// The real functions still run; the spy only records the calls, from which `eventsOf` reads what
// the windows were told.
vi.mock("../frame/windows", { spy: true });

const WORDS = "In the beginning was the Word";
const isBuilt = await isEngineBuilt("whisper");

let userData: string;
let recordings: string;
let resources: string;
let folder: string;

beforeAll(async () => {
  const home = await makeTemporaryFolder("file");
  userData = join(home, "user data");
  recordings = join(home, "recordings");
  for (const path of [join(userData, "whisper-models"), recordings]) {
    await mkdir(path, { recursive: true });
  }
  const modelPath = (name: string) => join(userData, "whisper-models", `ggml-${name}.bin`);
  writeVoiceModel(modelPath("tiny"), WORDS);
  // `truncate` fills the file with zeros up to that length. It passes for a whole model by its
  // size, and fails when the transcriber opens it.
  await writeFile(modelPath("base"), "");
  await truncate(modelPath("base"), 147_900_000); // large enough, and no model

  const ffmpeg = await resolveFfmpegBinary();
  const make = (name: string, ...options: string[]) =>
    execFileSync(ffmpeg, ["-loglevel", "error", ...options, join(recordings, name)]);
  // The ending is in capitals on purpose: it must count as one that the transcriber reads itself.
  make("sermon.WAV", ..."-f lavfi -i sine=duration=2 -ar 16000 -ac 1".split(" "));
  // The same Opus sound takes two ways: ".webm" is converted first, while ".ogg" goes to the
  // transcriber as it is and is converted after that fails.
  for (const name of ["sermon.webm", "phone.ogg"]) {
    make(name, "-i", join(recordings, "sermon.WAV"), "-c:a", "libopus");
  }
  // The ending ".mp3" brings this to the transcriber first, ".m4a" to ffmpeg, so the two fail in
  // different places.
  await writeFile(join(recordings, "letter.mp3"), "This is no sound. ".repeat(1000));
  await writeFile(join(recordings, "letter.m4a"), "This is no sound.");
});

beforeEach(async () => {
  vi.mocked(broadcast).mockClear();
  folder = join(await makeTemporaryFolder(), "study");
  resources = await makeTemporaryFolder();
  await mkdir(folder);
  setAppFolders({ userData, documents: folder, resources });
});

/** Brings a recording into the study and has it written down. */
async function writeDown(name: string, request: { jobId?: string; modelId?: string } = {}) {
  const audioAbsPath = join(folder, name);
  await copyFile(join(recordings, name), audioAbsPath).catch(() => {}); // one case has none
  const before = await readdir(folder);
  const jobId = request.jobId ?? crypto.randomUUID();
  // A rejection becomes its message, so `outcome` holds either the result or the error's text.
  const outcome = await transcribe({ ...request, jobId, audioAbsPath }).catch(
    (error: Error) => error.message,
  );
  // The result beside the recording has to be gone by now, whether the job succeeded or not.
  expect(await readdir(folder)).toEqual(before);
  // Cleans the id as the job does for its file names: "../cancel me" becomes "cancelme", so the
  // files looked for begin with "qm-whisper-cancelme".
  const ownFiles = `qm-whisper-${jobId.replace(/[^\w-]/g, "")}`;
  expect((await readdir(tmpdir())).filter((file) => file.startsWith(ownFiles))).toEqual([]);
  return { outcome, events: eventsOf(jobId) };
}

function eventsOf(jobId: string): TranscriptionJobEvent[] {
  const events = vi.mocked(broadcast).mock.calls.map(([, event]) => event as TranscriptionJobEvent);
  // Jobs may run side by side, so the recorded calls have to be told apart by id.
  return events.filter((event) => event.jobId === jobId);
}

/** Understands the same arguments as the real one, and hears the same sentence. */
function transcriber(): void {
  const { openSync, readSync, readFileSync, writeFileSync } = require("node:fs");
  const argumentOf = (name: string) => process.argv[process.argv.indexOf(name) + 1] ?? "";
  const { stderr } = process;
  stderr.write("whisper_init_from_file_with_params_no_state: loading model from 'x'\n");
  const magic = Buffer.alloc(4);
  readSync(openSync(argumentOf("-m")), magic);
  if (magic.toString() !== "lmgg") {
    stderr.write("whisper_model_load: invalid model data (bad magic)\n");
    process.exit(3);
  }
  // Returning here ends with exit code 0 and no result file, so the job has to notice the failure
  // by the missing output.
  if (!readFileSync(argumentOf("-f"), "latin1").startsWith("RIFF")) {
    stderr.write(`error: failed to read audio file '${argumentOf("-f")}'\n`);
    return;
  }
  // The progress line comes in two pieces, "progre" and "ss = 100%", so a job that took each piece
  // for a line would miss it. The pause also leaves time to cancel.
  stderr.write("whisper_print_progress_callback: progre");
  setTimeout(() => {
    stderr.write("ss = 100%\n");
    const text = " In the beginning was the Word";
    // Offsets are in milliseconds: 30,000 here becomes the `end` of 30 that the test expects.
    const transcription = [{ offsets: { from: 0, to: 30_000 }, text }];
    const result = { result: { language: "en" }, transcription };
    writeFileSync(`${argumentOf("-f")}.json`, JSON.stringify(result));
  }, 300);
}

describe.each([
  { kind: "a stand-in", install: () => installStandIn(resources, "whisper", transcriber) },
  { kind: "the real transcriber", install: () => installBuiltEngine(resources, "whisper") },
])("with $kind", ({ kind, install }) => {
  beforeEach(({ skip }) => skip(kind === "a stand-in" ? !canStandIn : !isBuilt, NOT_BUILT));

  test.each(["sermon.WAV", "sermon.webm", "phone.ogg"])("writes down %s", async (name) => {
    await install();
    const { outcome, events } = await writeDown(name);
    const segments = [{ start: 0, end: 30, text: WORDS }];
    // The duration is 30 although the recording lasts 2 seconds, because it is taken from the
    // transcriber's output. No model is requested, so "tiny" comes from the models' state.
    const result = { text: WORDS, language: "en", segments, durationSec: 30, modelId: "tiny" };
    expect(outcome).toEqual({ ...result, elapsedMs: expect.any(Number) });
    // A set keeps the order of first appearance and drops repeats, so the number of progress
    // events doesn't matter.
    const kinds = new Set(events.map(({ kind }) => kind));
    expect(Array.from(kinds)).toEqual(["preparing", "progress", "done"]);
    // Even 100% is told as 0.99; the end is left to "done".
    expect(events.at(-2)).toMatchObject({ kind: "progress", ratio: 0.99 });
    expect(events.at(-1)).toMatchObject({ result: outcome });
  });

  // For the ".mp3" the conversion fails as well, and the transcriber's first failure is the one
  // reported.
  test.each([
    ["a recording that is none", "letter.mp3", {}, /^The recording could not be read by the/],
    ["a video that is none", "letter.m4a", {}, /^ffmpeg exited 1: .*Invalid data found/s],
    ["a broken model", "sermon.WAV", { modelId: "base" }, /^The active transcription model could/],
  ])("says what is wrong with %s", async (_what, name, request, message) => {
    await install();
    const { outcome, events } = await writeDown(name, request);
    expect(outcome).toMatch(message);
    expect(events.map(({ kind }) => kind)).toEqual(["preparing", "error"]);
    expect(events.at(-1)).toMatchObject({ message: outcome });
  });

  test("a cancelled job ends as such, from the moment that it runs", async () => {
    await install();
    const jobId = "../cancel me";
    // Repeated because a call before the transcriber runs finds no job and does nothing, and this
    // recording is converted first. However many calls follow, one "cancelled" may be told.
    const timer = setInterval(() => cancelTranscription(jobId), 10);
    const { outcome, events } = await writeDown("sermon.webm", { jobId });
    clearInterval(timer);
    expect(outcome).toBe("cancelled");
    expect(events.map(({ kind }) => kind)).toEqual(["preparing", "cancelled"]);
  });
});

test.runIf(canStandIn)(
  "a file beside the recording stays, and two jobs on one recording don't meet",
  async () => {
    await installStandIn(resources, "whisper", transcriber);
    // With this name taken, the jobs below read copies in the temporary folder, whose names differ
    // by job id.
    await writeFile(join(folder, "sermon.WAV.json"), "my own");
    await writeDown("sermon.WAV");
    const both = await Promise.all(["sermon.WAV", "sermon.WAV"].map((name) => writeDown(name)));
    for (const { outcome } of both) expect(outcome).toMatchObject({ text: WORDS });
    expect(await readFile(join(folder, "sermon.WAV.json"), "utf8")).toBe("my own");
  },
);

test.runIf(canStandIn)(
  "without a transcriber, or with a wrong id, a job doesn't begin",
  async () => {
    if (process.platform === "linux") {
      const reason =
        "Voice transcription is not yet bundled for Linux. Build the engine once with “npm run engines”.";
      // Nothing is installed yet, so the job fails while choosing its model, before "preparing" is
      // told.
      const { outcome, events } = await writeDown("sermon.WAV");
      expect(outcome).toBe(reason);
      expect(events).toEqual([expect.objectContaining({ kind: "error", message: reason })]);
    }
    await installStandIn(resources, "whisper", transcriber);
    // An unknown id rejects without an event, unlike a known model that isn't installed.
    const { outcome, events } = await writeDown("sermon.WAV", { modelId: "huge" });
    expect(outcome).toBe("unknown whisper model id: huge");
    expect(events).toEqual([]);
    expect((await writeDown("sermon.WAV", { modelId: "small" })).outcome).toBe(
      "Small is missing or incomplete. Reinstall the voice model in Settings → Recording → Manage models.",
    );
  },
);
