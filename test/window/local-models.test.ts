import { mkdir, readdir, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writeChatModel } from "../harness/chat-model";
import { isEngineBuilt, NOT_BUILT } from "../harness/engines";
import { startModelHub } from "../harness/model-hub";
import { startProgram } from "../harness/program";
import { writeVoiceModel } from "../harness/voice-model";

const areBuilt = (await isEngineBuilt("whisper")) && (await isEngineBuilt("llama"));

test("a download goes on without its window's attention, and the program's end leaves none of it", async () => {
  const hub = await startModelHub();
  hub.files.default = { sizeBytes: 500_000_000, delayMs: 10 };
  const { page, folders, closeWindow } = await startProgram({ env: { HF_ENDPOINT: hub.address } });
  await page.evaluate(async () => {
    const arriving = new Promise<void>((resolve) => {
      window.api.llama.onModelEvent((event) => event.kind === "progress" && resolve());
    });
    await window.api.llama.downloadModel("llama-3.2-3b");
    await arriving;
  });
  const models = join(folders.userData, "llama-models");
  expect(await readdir(models)).toEqual(["Llama-3.2-3B-Instruct-Q4_K_M.gguf.downloading"]);
  await closeWindow();
  expect(await readdir(models)).toEqual([]);
});

test("a recording of the window becomes text, and a model answers it", async ({ skip }) => {
  skip(!areBuilt, NOT_BUILT);
  const { page, folders, closeWindow } = await startProgram();
  for (const folder of ["whisper-models", "llama-models"]) {
    await mkdir(join(folders.userData, folder), { recursive: true });
  }
  const words = "Where you go I will go";
  writeVoiceModel(join(folders.userData, "whisper-models/ggml-tiny.bin"), words);
  const chatModel = join(folders.userData, "llama-models/gemma-2-2b-it-Q4_K_M.gguf");
  writeChatModel(chatModel, "Your people shall be mine");

  const bytes = await page.evaluate(async () => {
    const context = new AudioContext();
    const tone = context.createOscillator();
    const target = context.createMediaStreamDestination();
    tone.connect(target);
    tone.start();
    const recorder = new MediaRecorder(target.stream);
    const recorded = new Promise<Blob>((resolve) => {
      recorder.ondataavailable = ({ data }) => resolve(data);
    });
    recorder.start();
    setTimeout(() => recorder.stop(), 1000);
    return Array.from(new Uint8Array(await (await recorded).arrayBuffer()));
  });
  const audioAbsPath = join(folders.home, "recording.webm");
  await writeFile(audioAbsPath, Uint8Array.from(bytes));
  const result = await page.evaluate(
    (audioAbsPath) => window.api.whisper.transcribe({ audioAbsPath, language: "en" }),
    audioAbsPath,
  );
  expect(result).toMatchObject({ text: words, language: "en", modelId: "tiny" });

  const { baseUrl } = await page.evaluate(() => window.api.llama.ensureServerRunning());
  expect((await fetch(`${baseUrl}/health`)).ok).toBe(true);
  const ownFiles = async () =>
    (await readdir(tmpdir())).filter((name) => name.startsWith("qm-whisper-unheard"));
  await page.evaluate((audioAbsPath) => {
    window.api.whisper.transcribe({ audioAbsPath, jobId: "unheard" }).catch(() => {});
  }, audioAbsPath);
  await expect.poll(ownFiles).toHaveLength(1);
  await closeWindow();
  await expect(fetch(`${baseUrl}/health`)).rejects.toThrow();
  expect(await ownFiles()).toEqual([]);
});
