import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { commandWithStandIn } from "../harness/engines";
import { startModelHub } from "../harness/model-hub";
import { FAKE_DEVICES, startProgram } from "../harness/program";
import { makeStudy, openStudy, pickStudy } from "../harness/study";
import { makeTemporaryFolder } from "../harness/temporary-folder";

const RECORDING_RE = /^Recording \d{14}\.webm$/;

/** Two notes in tabs, the first in front. */
const STUDY = {
  notes: { "Sermon.md": "First words.\n", "Verses.md": "First words.\n" },
  panes: [["Sermon.md", "Verses.md"]],
};

/**
 * Needs a note in front that shows "First words." and returns once the bar says that it records.
 * The note ends in a line break, so Enter leaves one empty line: "First words.\n" with the words
 * "Sermon audio: " becomes "First words.\n\nSermon audio: ", and the link follows there.
 */
async function record(page: Page, words = ""): Promise<void> {
  await page.getByText("First words.").click();
  await page.keyboard.press("Control+End");
  await page.keyboard.press("Enter");
  await page.keyboard.type(`${words}/record`);
  await page.getByText("Record audio").click();
  await page.getByRole("status").getByText("Recording", { exact: true }).waitFor();
}

const readRecordings = async (study: string) => {
  // Until something is saved the folder may not exist, which counts as no recordings.
  const names = await readdir(join(study, "recordings")).catch(() => []);
  return names.filter((name) => RECORDING_RE.test(name));
};

/** Waits until the hidden folder holds a second of the recording. */
async function awaitPiece(study: string): Promise<void> {
  const read = async () => {
    const paths = await readdir(join(study, ".quillmarsh"), { recursive: true });
    const path = paths.find((path) => path.endsWith(".webm"));
    // Before there is a piece the size is 0, so the poll goes on.
    return path ? (await readFile(join(study, ".quillmarsh", path))).length : 0;
  };
  await expect.poll(read).toBeGreaterThan(1000);
}

/** Hears two sentences, as soon as there is a file beside the recording that lets it. */
function transcriber(): void {
  // Nothing from the scope of this module is used in here: the modules are required inside, and
  // the recording's path is the argument after "-f".
  const { existsSync, writeFileSync } = require("node:fs");
  const recording = process.argv[process.argv.indexOf("-f") + 1];
  // Reported before the waiting starts, so the page can show 30% for as long as the test holds the
  // result back.
  process.stderr.write("whisper_print_progress_callback: progress =  30%\n");
  const timer = setInterval(() => {
    if (!existsSync(`${recording}.heard`)) return;
    clearInterval(timer);
    const transcription = [
      { offsets: { from: 0, to: 7400 }, text: " In the beginning" },
      { offsets: { from: 7400, to: 9000 }, text: " was the Word." },
    ];
    const result = { result: { language: "en" }, transcription };
    writeFileSync(`${recording}.json`, JSON.stringify(result));
  }, 50);
}

/** Drops files of these sizes, in bytes, before the words of the note's last line. */
async function dropFiles(page: Page, sizes: Record<string, number>): Promise<void> {
  await page.evaluate((sizes) => {
    const dataTransfer = new DataTransfer();
    for (const [name, size] of Object.entries(sizes)) {
      dataTransfer.items.add(new File([new Uint8Array(size)], name));
    }
    // The drop point is the left edge of the last line, two pixels above its bottom, which puts
    // the files before its words.
    const { x, bottom } =
      document.querySelector(".cm-line:last-child")?.getBoundingClientRect() ?? {};
    const drop = { dataTransfer, clientX: x, clientY: bottom && bottom - 2, bubbles: true };
    document.querySelector(".cm-content")?.dispatchEvent(new DragEvent("drop", drop));
  }, sizes);
}

/** When the tones of a recording begin, in seconds. The browser's microphone has two in each. */
async function listTones(page: Page, path: string): Promise<number[]> {
  // The bytes travel into the page as a base64 string and are turned back into a buffer there.
  const bytes = (await readFile(path)).toString("base64");
  return page.evaluate(async (bytes) => {
    // Decoding resamples to the rate of the context, so whatever rate the file has, an index
    // divided by 48,000 is a time in seconds.
    const context = new OfflineAudioContext(1, 1, 48_000);
    const data = Uint8Array.from(atob(bytes), (letter) => letter.charCodeAt(0));
    const samples = (await context.decodeAudioData(data.buffer)).getChannelData(0);
    const tones: number[] = [];
    for (const [i, sample] of samples.entries()) {
      const second = i / 48_000;
      // A loud sample counts as a new tone when the last one began more than 0.2 s earlier. After
      // a tone at 0.50 s, loud samples up to 0.70 s belong to it. The fallback of -1 lets a tone
      // at 0 s count too.
      if (Math.abs(sample) > 0.5 && second - (tones.at(-1) ?? -1) > 0.2) tones.push(second);
    }
    return tones;
  }, bytes);
}

/**
 * The width is all that differs between two pictures, so the natural width of the image tells
 * which version is on the page.
 */
const picture = (width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"/>`;

test("no tone and no word is missing, whatever happens while somebody speaks", async () => {
  const hub = await startModelHub();
  hub.files.default = { sizeBytes: 77_700_000 };
  const { page, folders } = await startProgram({
    command: await commandWithStandIn("whisper", transcriber),
    env: { ...FAKE_DEVICES, HF_ENDPOINT: hub.address },
  });
  const study = await makeStudy(folders.documents, {
    notes: {
      "Sermon.md": "First words.\n",
      "Verses.md":
        "# Verses\r\n\r\n> [!note] Early\r\n> ![[Early.wav]]\r\n> Mine.\r\n\r\n![[Map.svg]]\r\n",
      "Early.wav": "RIFF",
    },
    panes: [["Sermon.md", "Verses.md"]],
  });
  await pickStudy(page, study);
  // There can be other status elements on the page, such as one for a message; the Save button
  // marks the one that belongs to the recording.
  const bar = page.getByRole("status").filter({ has: page.getByRole("button", { name: "Save" }) });
  await record(page);
  const begunAt = Date.now();

  await page.keyboard.type("Grace is free");
  // The first takes the longest.
  await dropFiles(page, { "1.png": 3_000_000, "2.png": 90_000, "3.png": 9, "Handout.docx": 9 });
  await page.getByText("not “Handout.docx”").waitFor();
  const readSermon = () => readFile(join(study, "Sermon.md"), "utf8");
  // Any order of the digits passes here; the comparison at the end asks for 1, 2, 3, although the
  // first file is by far the largest.
  await expect.poll(readSermon).toMatch(/(!\[\[attachments\/\d\.png\]\]){3}/);

  await page.getByRole("tab", { name: "Verses" }).click();
  await page.getByText("“Map.svg” isn’t in this study.").waitFor();
  const readWidth = () =>
    page.locator(".cm-image-embed-img").evaluate((image: HTMLImageElement) => image.naturalWidth);
  // The picture is missing at first, so 70 shows that a new file is noticed, and 60 that a changed
  // one is.
  for (const width of [70, 60]) {
    await writeFile(join(study, "Map.svg"), picture(width));
    await expect.poll(readWidth).toBe(width);
  }

  await page
    .locator(".cm-audio-waveform, .cm-media-embed-audio")
    .first()
    .click({ button: "right" });
  await page.getByRole("menuitem", { name: "Transcribe recording" }).click();
  const models = page.getByRole("dialog", { name: "Voice transcription models" });
  await models.getByText("Tiny", { exact: true }).click();
  await models.getByRole("button", { name: /^Install/ }).click();
  const toast = page.getByText("Transcribing… 30%");
  await toast.waitFor();
  const [barBox, toastBox] = [await bar.boundingBox(), await toast.boundingBox()];
  // The right edge of the bar has to lie left of the toast. A missing toast counts as 0 and fails
  // the check.
  expect((barBox?.x ?? 0) + (barBox?.width ?? 0)).toBeLessThan(toastBox?.x ?? 0);

  // The wait starts before the page is asked to close, or the dialog could be missed. Dismissing
  // it keeps the page, and with it the recording and the transcription.
  const asked = page.waitForEvent("dialog");
  await page.close({ runBeforeUnload: true });
  await (await asked).dismiss();
  await page.keyboard.press("Control+w"); // the transcript comes to its note all the same
  await bar.getByText("for “Sermon”").waitFor({ state: "hidden" });
  await writeFile(join(study, "Early.wav.heard"), "");
  await page.getByText(/^Transcribed in \d+\.\ds\.$/).waitFor();
  await expect
    .poll(() => readFile(join(study, "Verses.md"), "utf8"))
    .toBe(
      [
        ...["# Verses", "", "> [!note] Early", "> ![[Early.wav]]", "> > [!transcript]- Transcript"],
        ...["> > In the beginning", "> > was the Word.", ">", "> Mine.", "", "![[Map.svg]]", ""],
      ].join("\r\n"),
    );

  // Ten seconds or more give the count of tones something to measure.
  await expect.poll(() => bar.textContent()).toMatch(/00:1\d/);
  await page.getByRole("textbox", { name: "Note text" }).focus();
  // This recording has to survive two presses of Escape, unlike the short one in the Escape test:
  // the message about its tab and the saved file below show that it was still there.
  for (let i = 0; i < 2; i++) await page.keyboard.press("Escape");
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+c");
  await page.keyboard.press("Control+w");
  await page.getByText("The recording has ended with its tab").waitFor();
  const seconds = (Date.now() - begunAt) / 1000;
  const [recording = ""] = await readRecordings(study);
  const pictures = [1, 2, 3].map((name) => `![[attachments/${name}.png]]`).join("");
  // The pictures stand before "Grace is free" because they were dropped at the start of that line,
  // and the link to the recording comes after everything typed meanwhile.
  await expect
    .poll(readSermon)
    .toBe(`First words.\n\n${pictures}Grace is free\n\n![[recordings/${recording}]]`);
  const tones = await listTones(page, join(study, "recordings", recording));
  // With two tones a second, 12 seconds would have about 24, and more than 20 must be found. The 4
  // leave room for a late start and end.
  expect(tones.length).toBeGreaterThan(2 * seconds - 4);
  // The index of the shortened list points at the tone before, so each entry is the distance
  // between neighbours. Evenly spread tones lie 0.5 s apart; one lost between two others would
  // leave 1 s, above the limit of 0.9.
  const pauses = tones.slice(1).map((tone, i) => tone - (tones[i] ?? 0));
  expect(Math.max(...pauses)).toBeLessThan(0.9);
});

test("a recording outlasts other views, the window and a crash", async () => {
  const study = await makeStudy(await makeTemporaryFolder(), STUDY);
  const sermon = join(study, "Sermon.md");
  const first = await startProgram({ env: FAKE_DEVICES });
  const { page, folders } = first;
  await pickStudy(page, study);

  await record(page, "Sermon audio: ");
  await awaitPiece(study);
  // The editor gives way to another view, and saving from there must still put the link into the
  // note.
  await page.keyboard.press("Control+e");
  await page.getByRole("button", { name: "Save" }).click();
  const player = page.locator(".cm-audio-waveform");
  await player.getByRole("button", { name: "Play", exact: true }).click();
  const readTime = () =>
    player.locator("audio").evaluate(({ currentTime }: HTMLAudioElement) => currentTime);
  // A time above zero means that the saved file really plays, not only that a player is drawn.
  await expect.poll(readTime).toBeGreaterThan(0);
  const [saved] = await readRecordings(study);
  await expect
    .poll(() => readFile(sermon, "utf8"))
    .toBe(`First words.\n\nSermon audio: ![[recordings/${saved}]]`);

  // By way of the mind map and the slides.
  for (let i = 0; i < 3; i++) await page.keyboard.press("Control+e");
  await page.getByRole("textbox", { name: "Note text" }).waitFor();
  await page.getByRole("tab", { name: "Verses" }).click();
  await record(page, "Sermon audio: ");
  await awaitPiece(study);
  // The recording is still running here. The note and the folder are read without polling, so file
  // and link must be complete when the window has closed.
  await first.closeWindow();
  const verses = await readFile(join(study, "Verses.md"), "utf8");
  const closed = (await readRecordings(study)).find((name) => name !== saved);
  expect(verses).toBe(`First words.\n\nSermon audio: ![[recordings/${closed}]]`);

  // The same folders are used again, so the study is offered in the list of known ones.
  const second = await startProgram({ env: FAKE_DEVICES, folders });
  await second.page.getByRole("button", { name: "Open an existing folder" }).click();
  await second.page.getByTitle(study).click();
  await record(second.page);
  await awaitPiece(study);
  // A process can't catch SIGKILL, so nothing gets to finish this recording. What the next start
  // recovers can only come from what was already on disk.
  await second.stop("SIGKILL");
  const third = await startProgram({ env: FAKE_DEVICES, folders });
  await third.page.getByRole("button", { name: "Open an existing folder" }).click();
  await third.page.getByTitle(study).click();
  await third.page.getByText("A recording was interrupted.").waitFor();
  // One was saved by hand, one by closing the window, and one was recovered after the kill.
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
  for (let i = 0; i < 3; i++) await page.keyboard.down("Escape"); // held, it was pressed once
  await page.keyboard.up("Escape");
  // The three key-downs without a release act as one press that repeats, so they may ask for the
  // second press but not stand for it.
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
    // Both files hold the same sound without a picture, so only the name can make the difference
    // between a waveform and a video.
    await writeFile(join(study, name), Buffer.from(base64, "base64"));
  }
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("![[Psalm.webm]] ![[Phone.mov]] ");
  for (const view of [".cm-editor", ".rv-prose"]) {
    await page.locator(`${view} .cm-audio-waveform`).waitFor();
    const video = page.locator(`${view} video`);
    // The duration is NaN until the metadata is loaded, and NaN is not greater than 0, so the poll
    // waits for it.
    await expect
      .poll(() => video.evaluate(({ duration }: HTMLVideoElement) => duration))
      .toBeGreaterThan(0);
    await page.keyboard.press("Control+e");
  }
});
