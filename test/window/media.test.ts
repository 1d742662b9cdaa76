import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { FAKE_DEVICES, startProgram } from "../harness/program";
import { makeStudy, openStudy, pickStudy } from "../harness/study";
import { makeTemporaryFolder } from "../harness/temporary-folder";

const RECORDING_RE = /^Recording \d{14}\.webm$/;

/** Two notes in tabs, the first in front. */
const STUDY = {
  notes: { "Sermon.md": "First words.\n", "Verses.md": "First words.\n" },
  panes: [["Sermon.md", "Verses.md"]],
};

async function record(page: Page): Promise<void> {
  await page.getByText("First words.").click();
  await page.keyboard.press("Control+End");
  await page.keyboard.press("Enter");
  await page.keyboard.type("/record");
  await page.getByText("Record audio").click();
  await page.getByRole("status").getByText("Recording", { exact: true }).waitFor();
}

const readRecordings = async (study: string) => {
  const names = await readdir(join(study, "recordings")).catch(() => []);
  return names.filter((name) => RECORDING_RE.test(name));
};

/** Waits until the hidden folder holds a second of the recording. */
async function awaitPiece(study: string): Promise<void> {
  const read = async () => {
    const paths = await readdir(join(study, ".quillmarsh"), { recursive: true });
    const path = paths.find((path) => path.endsWith(".webm"));
    return path ? (await readFile(join(study, ".quillmarsh", path))).length : 0;
  };
  await expect.poll(read).toBeGreaterThan(1000);
}

test("a recording outlasts other tabs, other views, the window and a crash", async () => {
  const study = await makeStudy(await makeTemporaryFolder(), STUDY);
  const sermon = join(study, "Sermon.md");
  const first = await startProgram({ env: FAKE_DEVICES });
  const { page, folders } = first;
  await pickStudy(page, study);

  await record(page);
  await page.getByRole("tab", { name: "Verses" }).click();
  await page.getByRole("status").getByText("for “Sermon”").waitFor();
  await awaitPiece(study);
  await page.getByRole("tab", { name: "Sermon" }).click();
  await page.keyboard.press("Control+e");
  await page.getByRole("button", { name: "Save" }).click();
  const player = page.locator(".cm-audio-waveform");
  await player.getByRole("button", { name: "Play", exact: true }).click();
  const readTime = () =>
    player.locator("audio").evaluate(({ currentTime }: HTMLAudioElement) => currentTime);
  await expect.poll(readTime).toBeGreaterThan(0);
  const [saved] = await readRecordings(study);
  await expect
    .poll(() => readFile(sermon, "utf8"))
    .toBe(`First words.\n\n![[recordings/${saved}]]`);

  // By way of the mind map and the slides.
  for (let i = 0; i < 3; i++) await page.keyboard.press("Control+e");
  await page.getByRole("textbox", { name: "Note text" }).waitFor();
  await page.getByRole("tab", { name: "Verses" }).click();
  await record(page);
  await awaitPiece(study);
  await first.closeWindow();
  const verses = await readFile(join(study, "Verses.md"), "utf8");
  const closed = (await readRecordings(study)).find((name) => name !== saved);
  expect(verses).toBe(`First words.\n\n![[recordings/${closed}]]`);

  const second = await startProgram({ env: FAKE_DEVICES, folders });
  await second.page.getByRole("button", { name: "Open an existing folder" }).click();
  await second.page.getByTitle(study).click();
  await record(second.page);
  await awaitPiece(study);
  await second.stop("SIGKILL");
  const third = await startProgram({ env: FAKE_DEVICES, folders });
  await third.page.getByRole("button", { name: "Open an existing folder" }).click();
  await third.page.getByTitle(study).click();
  await third.page.getByText("A recording was interrupted.").waitFor();
  expect(await readRecordings(study)).toHaveLength(3);
}, 240_000);

test("Escape closes a verse first, and a recording goes when it is pressed twice", async () => {
  const study = await makeStudy(await makeTemporaryFolder(), STUDY);
  await writeFile(join(study, "Sermon.md"), "John 3:16\n\nFirst words.\n");
  const { page } = await startProgram({ env: FAKE_DEVICES });
  await pickStudy(page, study);

  await record(page);
  await page.getByText("John 3:16").hover();
  const verse = page.getByText(/God so loved the world/);
  await verse.waitFor();
  await page.keyboard.press("Escape");
  await verse.waitFor({ state: "hidden" });
  const bar = page.getByRole("status");
  await bar.getByText("Recording", { exact: true }).waitFor();
  await page.keyboard.press("Escape");
  await bar.getByText("Press Esc again to discard").waitFor();
  await page.keyboard.press("Escape");
  await bar.getByText("Press Esc again to discard").waitFor({ state: "hidden" });
  expect(await readRecordings(study)).toEqual([]);
});

test("a voice recording has its waveform under any name, and a phone's video stays one", async () => {
  const { page, study } = await openStudy(STUDY);
  await page.getByText("First words.").click(); // before, the page may make no sound
  const base64 = await page.evaluate(async () => {
    const context = new AudioContext();
    const output = new MediaStreamAudioDestinationNode(context);
    const tone = new OscillatorNode(context);
    tone.connect(output);
    tone.start();
    const recorder = new MediaRecorder(output.stream, { mimeType: "audio/webm" });
    const recorded = new Promise<Blob>((resolve) => {
      recorder.addEventListener("dataavailable", ({ data }) => resolve(data));
    });
    recorder.start();
    setTimeout(() => recorder.stop(), 1000);
    const bytes = new Uint8Array(await (await recorded).arrayBuffer());
    return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
  });
  // A picture that the browser can't show is like none.
  for (const name of ["Psalm.webm", "Phone.mov"]) {
    await writeFile(join(study, name), Buffer.from(base64, "base64"));
  }
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("![[Psalm.webm]] ![[Phone.mov]] ");
  for (const view of [".cm-editor", ".rv-prose"]) {
    await page.locator(`${view} .cm-audio-waveform`).waitFor();
    const video = page.locator(`${view} video`);
    await expect
      .poll(() => video.evaluate(({ duration }: HTMLVideoElement) => duration))
      .toBeGreaterThan(0);
    await page.keyboard.press("Control+e");
  }
});
