import { copyFile, open, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { extname, join, parse } from "node:path";
import { createInterface } from "node:readline";
import type { WhisperModelInfo } from "../../shared/local-models";
import type {
  TranscriptionJobEvent,
  TranscriptionRequest,
  TranscriptionResult,
} from "../../shared/transcription";
import { fitFileName } from "../frame/atomic-write";
import { broadcast } from "../frame/windows";
import { type EngineProcess, endOf, startProcess } from "../local-models/processes";
import type { EngineProgram } from "../local-models/programs";
import { getEngineStatus, resolveWhisperBinary, whisperEnv } from "./engine";
import { rememberFiles, removeFiles } from "./job-files";
import { getModelsState, getWhisperModelInfo, modelsDir, statModelFile } from "./models";
import { isWhisperNativeInputExt, transcodeToWav } from "./transcoder";
import {
  formatWhisperCliFailure,
  isUnreadableRecording,
  parseProgress,
  parseWhisperJson,
} from "./whisper-output";

/** The transcriber writes its result beside what it reads. */
const RESULT_ENDING = ".json";

interface TranscriptionJob {
  jobId: string;
  recording: string;
  language: string;
  /** What does its work now. */
  child: EngineProcess | null;
  cancelled: boolean;
  /** What goes when the job ends. */
  cleanupPaths: string[];
}

type Outcome = DistributiveOmit<TranscriptionJobEvent, "jobId">;
type DistributiveOmit<Union, Key extends PropertyKey> = Union extends unknown
  ? Omit<Union, Key>
  : never;

/** From the moment that the transcriber runs: only then can a job be cancelled. */
const activeJobs = new Map<string, TranscriptionJob>();
const unfinished = new Set<Promise<unknown>>();

/** Writes down a recording. Every window hears how far the job is, and of its one outcome. */
export function transcribe(
  request: TranscriptionRequest & { jobId: string },
): Promise<TranscriptionResult> {
  const result = runJob(request);
  unfinished.add(result);
  const forget = () => unfinished.delete(result);
  result.then(forget, forget);
  return result;
}

/** Resolves when no job is under way, and all their temporary files have gone. */
export async function jobsSettled(): Promise<void> {
  while (unfinished.size > 0) await Promise.allSettled(unfinished);
}

/** Ends a job whose transcriber runs; any other job goes on. */
export function cancelTranscription(jobId: string): void {
  const job = activeJobs.get(jobId);
  if (!job) return;
  job.cancelled = true;
  job.child?.kill("SIGTERM");
}

async function runJob(
  request: TranscriptionRequest & { jobId: string },
): Promise<TranscriptionResult> {
  const { jobId, audioAbsPath, language } = request;
  const job: TranscriptionJob = {
    jobId,
    recording: audioAbsPath,
    language: language || "auto",
    child: null,
    cancelled: false,
    cleanupPaths: [],
  };
  const tell = (event: Outcome) => broadcast("whisper:job-event", { jobId, ...event });
  const telling = async <Value>(step: () => Promise<Value>): Promise<Value> => {
    try {
      return await step();
    } catch (error) {
      if (job.cancelled) {
        tell({ kind: "cancelled" });
        throw new Error("cancelled");
      }
      tell({ kind: "error", message: error instanceof Error ? error.message : String(error) });
      throw error;
    }
  };

  const modelId = await telling(() => chooseModel(request));
  const model = getWhisperModelInfo(modelId); // a wrong id is the window's mistake, not an outcome
  return telling(async () => {
    const program = await findProgramFor(model);
    tell({ kind: "preparing" });
    const onProgress = (ratio: number) => tell({ kind: "progress", ratio });
    const result = await writeDown(job, { program, model, onProgress }).finally(() => endJob(job));
    tell({ kind: "done", result });
    return result;
  });
}

/** Forgets a job, and removes its files. */
async function endJob({ jobId, cleanupPaths }: TranscriptionJob): Promise<void> {
  activeJobs.delete(jobId);
  await removeFiles(cleanupPaths);
}

async function chooseModel({ modelId }: TranscriptionRequest): Promise<string> {
  const engine = await getEngineStatus();
  if (!engine.available) throw new Error(engine.reason);
  const chosen = modelId || (await getModelsState()).active;
  if (chosen) return chosen;
  throw new Error(
    "No transcription model installed. Open Settings → Voice transcription to install one.",
  );
}

async function findProgramFor(model: WhisperModelInfo): Promise<EngineProgram> {
  if ((await statModelFile(model.id)).kind === "absent") {
    throw new Error(
      `${model.label} is missing or incomplete. Reinstall the voice model in Settings → Recording → Manage models.`,
    );
  }
  const program = await resolveWhisperBinary();
  if (!program) throw new Error("Whisper engine could not be located.");
  return program;
}

interface Means {
  program: EngineProgram;
  model: WhisperModelInfo;
  onProgress: (ratio: number) => void;
}

async function writeDown(job: TranscriptionJob, means: Means): Promise<TranscriptionResult> {
  const isNative = isWhisperNativeInputExt(job.recording);
  const input = isNative ? await lendRecording(job) : await transcode(job);
  let run = await runTranscriber(job, input, means);
  // An ".ogg" may hold Opus, which the transcriber doesn't know.
  if (run.output === null && isNative && isUnreadableRecording(run.errorOutput)) {
    const wav = await transcode(job).catch(() => null); // then the first failure says more
    if (wav !== null) run = await runTranscriber(job, wav, means);
  }
  if (run.output === null) {
    throw new Error(formatWhisperCliFailure(run.exitCode || null, run.errorOutput));
  }
  const { language, segments, durationSec } = readResult(run.output);
  const texts = segments.map(({ text }) => text).filter((text) => text !== "");
  const { elapsedMs } = run;
  const modelId = means.model.id;
  return { text: texts.join("\n"), language, segments, durationSec, modelId, elapsedMs };
}

function readResult(output: string): ReturnType<typeof parseWhisperJson> {
  try {
    return parseWhisperJson(JSON.parse(output));
  } catch (cause) {
    const { message } = cause as Error;
    throw new Error(`Could not parse transcription output: ${message}`, { cause });
  }
}

interface TranscriberRun {
  /** What it has written down, as JSON; `null` when it failed, which it may do with the exit code 0. */
  output: string | null;
  exitCode: number | null;
  errorOutput: string;
  elapsedMs: number;
}

async function runTranscriber(
  job: TranscriptionJob,
  input: string,
  { program, model, onProgress }: Means,
): Promise<TranscriberRun> {
  assertNotCancelled(job);
  const files = ["-m", join(modelsDir(), model.filename), "-f", input];
  const args = [...files, "-oj", "-l", job.language, "-pp"];
  const startedAt = performance.now();
  const child = startProcess(program.path, args, whisperEnv(program));
  job.child = child;
  activeJobs.set(job.jobId, job);

  const errorLines: string[] = [];
  child.stdout.resume();
  createInterface({ input: child.stderr }).on("line", (line) => {
    errorLines.push(line);
    const ratio = parseProgress(line);
    if (ratio !== null) onProgress(ratio);
  });
  const exitCode = await endOf(child).catch((cause: Error) => {
    throw new Error(`whisper-cli failed to start: ${cause.message}`, { cause });
  });
  assertNotCancelled(job);
  const output =
    exitCode === 0 ? await readFile(input + RESULT_ENDING, "utf8").catch(() => "") : "";
  const elapsedMs = Math.round(performance.now() - startedAt);
  return { output: output || null, exitCode, errorOutput: errorLines.join("\n"), elapsedMs };
}

function assertNotCancelled(job: TranscriptionJob): void {
  if (job.cancelled) throw new Error("cancelled");
}

/**
 * The recording for the transcriber to read. The place of the result beside it is taken at once; where
 * the person has a file of that name, another job writes or nobody may, a copy elsewhere serves.
 */
async function lendRecording(job: TranscriptionJob): Promise<string> {
  const result = job.recording + RESULT_ENDING;
  try {
    await (await open(result, "wx")).close();
    job.cleanupPaths.push(result);
    await rememberFiles([result]);
    return job.recording;
  } catch {
    const copy = await takeTemporaryPath(job, extname(job.recording));
    await copyFile(job.recording, copy);
    return copy;
  }
}

async function transcode(job: TranscriptionJob): Promise<string> {
  const wav = await takeTemporaryPath(job, ".wav");
  await transcodeToWav(job.recording, wav);
  return wav;
}

/** A file of the job's own, which goes with it, as does the result beside it. */
async function takeTemporaryPath(
  { jobId, recording, cleanupPaths }: TranscriptionJob,
  ending: string,
): Promise<string> {
  const name = `qm-whisper-${jobId.replace(/[^a-z\d-]/gi, "")}-${parse(recording).name}`;
  const result = join(tmpdir(), fitFileName(name, ending + RESULT_ENDING));
  const path = result.slice(0, -RESULT_ENDING.length);
  cleanupPaths.push(path, result);
  await rememberFiles([path, result]);
  return path;
}
