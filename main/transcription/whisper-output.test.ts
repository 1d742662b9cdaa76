import { expect, test } from "vitest";
import { formatWhisperCliFailure, parseProgress, parseWhisperJson } from "./whisper-output";

test("reads segments by offsets, else by timestamps, and keeps the silent ones", () => {
  const transcription = [
    { offsets: { from: 500, to: 750 }, text: " Grace " },
    { timestamps: { from: "00:01:02.5", to: "01:00:00" }, text: "" },
    { timestamps: { from: "00:00:05,000" }, offsets: { to: 12_340 } },
  ];
  expect(parseWhisperJson({ result: { language: "en" }, transcription })).toEqual({
    language: "en",
    segments: [
      { start: 0.5, end: 0.75, text: "Grace" },
      { start: 62.5, end: 3600, text: "" },
      { start: 0, end: 12.34, text: "" },
    ],
    durationSec: 12.3,
  });
  expect(parseWhisperJson({})).toEqual({ language: undefined, segments: [], durationSec: 0 });
  const [segment] = parseWhisperJson({
    transcription: [{ timestamps: { from: "00:00:05,000", to: "x" } }],
  }).segments;
  expect(segment).toEqual({ start: 0, end: 0, text: "" });
});

test("never tells of more than 99 %", () => {
  expect(["progress = 100%", "progress =  10%", "progress"].map(parseProgress)).toEqual([
    ...[0.99, 0.1, null],
  ]);
});

const REPORT = [
  "whisper_init_from_file_with_params_no_state: loading model from '/models/ggml-tiny.bin'",
  "whisper_init_with_params_no_state: use gpu    = 1",
  "whisper_model_load: n_vocab       = 51865",
  "whisper_backend_init_gpu: no GPU found",
  "whisper_init_state: compute buffer (conv)   =   13.21 MB",
].join("\r\n");

test.each([
  ["quotes what went wrong", 10, "main: failed to process audio", " (exit 10): main: failed to"],
  ["has no exit code after a signal", null, "Killed", ": Killed"],
  ["leaves out the stack of a crash", 134, "3  libwhisper 0x1\n0x7ff main + 12", " (exit 134)."],
])("%s", (_what, exitCode, output, message) => {
  const failure = formatWhisperCliFailure(exitCode, `${REPORT}\n${output}`);
  expect(failure.startsWith(`Voice transcription failed${message}`)).toBe(true);
});

test("only a failure blames the model or the recording", () => {
  const model = `${REPORT}\nwhisper_init_with_params_no_state: failed to load model`;
  expect(formatWhisperCliFailure(3, model)).toMatch(/^The active transcription model could not/);
  const recording = `${REPORT}\nerror: failed to read audio file '/a.ogg'`;
  expect(formatWhisperCliFailure(null, recording)).toBe(
    "The recording could not be read by the transcription engine. error: failed to read audio file '/a.ogg'",
  );
});
