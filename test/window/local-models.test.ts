/*
 * Runs model downloads, transcription and the chat server through the page's API and checks that
 * closing the window leaves nothing of them behind. Each test first proves that the thing exists,
 * as a partial file, a temporary file or an answering server, then closes the window and looks
 * again. The tests with an engine are skipped where that engine isn't built.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writeChatModel } from "../harness/chat-model";
import { isEngineBuilt, NOT_BUILT } from "../harness/engines";
import { startModelHub } from "../harness/model-hub";
import { startProgram } from "../harness/program";
import { makeStudy, pickStudy } from "../harness/study";
import { writeVoiceModel } from "../harness/voice-model";

test("a download goes on without its window's attention, and the program's end leaves none of it", async () => {
  const hub = await startModelHub();
  hub.files.default = { sizeBytes: 500_000_000, delayMs: 10 };
  const { page, folders, closeWindow } = await startProgram({ env: { HF_ENDPOINT: hub.address } });
  await page.evaluate(async () => {
    // The listener has to be there before the download is asked for, or the first progress event
    // could pass unheard.
    const arriving = new Promise<void>((resolve) => {
      window.api.llama.onModelEvent((event) => event.kind === "progress" && resolve());
    });
    await window.api.llama.downloadModel("llama-3.2-3b");
    await arriving;
  });
  const models = join(folders.userData, "llama-models");
  expect(await readdir(models)).toEqual(["Llama-3.2-3B-Instruct-Q4_K_M.gguf.downloading"]);
  // The folder is read right after this without polling, so the partial file must be gone by the
  // time the window counts as closed.
  await closeWindow();
  expect(await readdir(models)).toEqual([]);
});

test("a recording of the window becomes text in the callout that holds it", async ({ skip }) => {
  skip(!(await isEngineBuilt("whisper")), NOT_BUILT);
  const { page, folders, closeWindow } = await startProgram();
  await mkdir(join(folders.userData, "whisper-models"), { recursive: true });
  writeVoiceModel(join(folders.userData, "whisper-models/ggml-tiny.bin"), "Where you go I will go");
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
    // Without a time slice the recorder hands over its data once, after stop, so the first event
    // holds the whole second of sound.
    recorder.start();
    setTimeout(() => recorder.stop(), 1000);
    return Array.from(new Uint8Array(await (await recorded).arrayBuffer()));
  });
  const study = await makeStudy(folders.documents, {
    notes: { "Ruth.md": "> [!note] Ruth\n> ![[Vow.webm]]\n> Mine\n" },
    panes: [["Ruth.md"]],
  });
  const audioAbsPath = join(study, "Vow.webm");
  await writeFile(audioAbsPath, Uint8Array.from(bytes));
  await pickStudy(page, study);
  await page.locator(".cm-audio-waveform").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Transcribe recording" }).click();
  // The transcript sits one quote level deeper than the callout, and a bare ">" parts it from
  // "Mine". How many lines the words take is left open.
  await expect
    .poll(() => readFile(join(study, "Ruth.md"), "utf8"))
    .toMatch(
      /^> \[!note\] Ruth\n> !\[\[Vow\.webm\]\]\n> > \[!transcript\]- Transcript\n(> > .*\n)+>\n> Mine\n$/,
    );
  expect(await readFile(join(study, "Ruth.md"), "utf8")).toContain("Where you go I will go");

  const ownFiles = async () =>
    (await readdir(tmpdir())).filter((name) => name.startsWith("qm-whisper-unheard"));
  await page.evaluate((audioAbsPath) => {
    // The promise isn't handed back, so evaluate returns while the job still runs. The catch keeps
    // the job's failure at closing from becoming an unhandled rejection.
    window.api.whisper.transcribe({ audioAbsPath, jobId: "unheard" }).catch(() => {});
  }, audioAbsPath);
  // Without seeing the file first, the empty list at the end would also fit a job that had not
  // begun.
  await expect.poll(ownFiles).toHaveLength(1);
  await closeWindow();
  expect(await ownFiles()).toEqual([]);
});

test("a model answers, and ends with the program", async ({ skip }) => {
  skip(!(await isEngineBuilt("llama")), NOT_BUILT);
  const { page, folders, closeWindow } = await startProgram();
  await mkdir(join(folders.userData, "llama-models"), { recursive: true });
  const chatModel = join(folders.userData, "llama-models/gemma-2-2b-it-Q4_K_M.gguf");
  writeChatModel(chatModel, "Your people shall be mine");
  const { baseUrl } = await page.evaluate(() => window.api.llama.ensureServerRunning());
  expect((await fetch(`${baseUrl}/health`)).ok).toBe(true);
  await closeWindow();
  // A fetch rejects when no connection comes about, not on an error status, so this shows that the
  // server itself is gone.
  await expect(fetch(`${baseUrl}/health`)).rejects.toThrow();
});
