import type { TranscriptionResult, TranscriptionSegment } from "../../shared/transcription";

const QUOTED_LENGTH = 240;

const UNREADABLE_MODEL = [
  ...["whisper_init_from_file", "whisper_init_with_params", "failed to load model"],
  ...["error loading model", "invalid model", "bad magic"],
];
const UNREADABLE_RECORDING = [
  ...["failed to read audio", "error opening input", "failed to open", "unsupported audio"],
];

/** What the transcriber says while all is well, as in "whisper_model_load: n_vocab = 51865". */
const PROGRESS_LINES = [
  /^whisper_\w+:\s*(loading model|adding|using|device \d|no GPU found|auto-detected|[^:]* = |$)/,
  /^(system_info|main: processing|read_audio_data: (reading|trying)|output_json: saving)\b/,
];

const STACK_LINES = [
  /^(\d+\s*)?0x[\da-f]+/i,
  /^\d+\s+(libwhisper|whisper-cli|dyld)\b/i,
  /\b(main|start|whisper_init(_from_file)?(_with_params)?(_no_state)?) \+ \d+/i,
];

/** The transcriber's result file, as far as it is read. */
interface WhisperOutput {
  result?: { language?: string };
  transcription?: {
    /** In milliseconds. */
    offsets?: { from?: number; to?: number };
    timestamps?: { from?: string; to?: string };
    text?: string;
  }[];
}

type ParsedOutput = Pick<TranscriptionResult, "language" | "segments" | "durationSec">;

export function parseWhisperJson({ result, transcription = [] }: WhisperOutput): ParsedOutput {
  const segments = transcription.map(({ offsets, timestamps, text = "" }): TranscriptionSegment => {
    const [start, end] = offsets
      ? [(offsets.from ?? 0) / 1000, (offsets.to ?? 0) / 1000]
      : [parseTimestamp(timestamps?.from), parseTimestamp(timestamps?.to)];
    return { start, end, text: text.trim() };
  });
  const durationSec = Math.round((segments.at(-1)?.end ?? 0) * 10) / 10;
  return { language: result?.language, segments, durationSec };
}

/** In seconds, from "00:01:02.5"; 0 for anything else. */
function parseTimestamp(timestamp = ""): number {
  const match = /^(\d+):(\d+):(\d+)(?:\.(\d+))?$/.exec(timestamp);
  if (!match) return 0;
  const [, hours, minutes, seconds, fraction = ""] = match;
  const milliseconds = Number(fraction.padEnd(3, "0").slice(0, 3));
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + milliseconds / 1000;
}

/** How far the transcriber is, 0 to 0.99, if a line of its error output tells. */
export function parseProgress(line: string): number | null {
  const percent = /progress\s*=\s*(\d+)%/.exec(line)?.[1];
  return percent === undefined ? null : Math.min(0.99, Number(percent) / 100);
}

/** Whether the transcriber failed because it doesn't know the recording's format. */
export function isUnreadableRecording(errorOutput: string): boolean {
  return findCause(withoutProgress(errorOutput)) === "recording";
}

/** What to tell the person of a run that failed. `null` stands for no exit code. */
export function formatWhisperCliFailure(exitCode: number | null, errorOutput: string): string {
  const output = withoutProgress(errorOutput);
  const quote = compactWhisperStderr(output).slice(0, QUOTED_LENGTH);
  switch (findCause(output)) {
    case "model":
      return "The active transcription model could not be opened. It may be incomplete, damaged, or incompatible with this app version. Reinstall the voice model in Settings → Recording → Manage models.";
    case "recording":
      return `The recording could not be read by the transcription engine. ${quote}`.trim();
    default: {
      const exit = exitCode === null ? "" : ` (exit ${exitCode})`;
      return `Voice transcription failed${exit}${quote ? `: ${quote}` : "."}`;
    }
  }
}

function findCause(output: string): "model" | "recording" | null {
  const text = output.toLowerCase();
  if (UNREADABLE_MODEL.some((words) => text.includes(words))) return "model";
  return UNREADABLE_RECORDING.some((words) => text.includes(words)) ? "recording" : null;
}

function withoutProgress(errorOutput: string): string {
  const lines = errorOutput.split(/\r?\n/);
  return lines
    .filter((line) => !PROGRESS_LINES.some((progress) => progress.test(line.trim())))
    .join("\n");
}

/** The lines that say something, without the stack of a crash. */
function compactWhisperStderr(errorOutput: string): string {
  return errorOutput
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== "" && !STACK_LINES.some((stackLine) => stackLine.test(line)))
    .join("\n");
}
