/*
 * Checks that a recording is transcribed to the end after its note was closed, and that the words
 * are written into that note's file. A small script takes the place of the whisper command: it
 * reports 30% and then waits for a ".heard" file. The test writes that file only when the note is
 * closed and another is being written, which fixes the order of events.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { commandWithStandIn } from "../harness/engines";
import { startModelHub } from "../harness/model-hub";
import { startProgram } from "../harness/program";
import { pickStudy } from "../harness/study";

/** Hears two sentences, as soon as there is a file beside the recording that lets it. */
function transcriber(): void {
  // The function is run as a command, so it reads that command's arguments and brings its modules
  // along in its own body.
  const { existsSync, writeFileSync } = require("node:fs");
  const recording = process.argv[process.argv.indexOf("-f") + 1];
  process.stderr.write("whisper_print_progress_callback: progress =  30%\n");
  const timer = setInterval(() => {
    if (!existsSync(`${recording}.heard`)) return;
    clearInterval(timer);
    // Each piece becomes a line of its own in the note, without its leading space.
    const transcription = [
      { offsets: { from: 0, to: 7400 }, text: " In the beginning" },
      { offsets: { from: 7400, to: 9000 }, text: " was the Word." },
    ];
    const result = { result: { language: "en" }, transcription };
    writeFileSync(`${recording}.json`, JSON.stringify(result));
  }, 50);
}

test("a recording's words come to stand under it, though its note was closed long ago", async () => {
  const hub = await startModelHub();
  hub.files.default = { sizeBytes: 77_700_000 };
  const { page, folders } = await startProgram({
    command: await commandWithStandIn("whisper", transcriber),
    env: { HF_ENDPOINT: hub.address },
  });
  const study = join(folders.documents, "Study");
  const [sermon, recording] = [join(study, "Sermon.md"), join(study, "Sermon.wav")];
  await mkdir(study, { recursive: true });
  // The line ends are CRLF, and the lines added later must have them too.
  await writeFile(sermon, "# Sermon\r\n\r\n![[Sermon.wav]]\r\nNext\r\n");
  await writeFile(join(study, "Other.md"), "Other\n");
  await writeFile(recording, "RIFF");
  await pickStudy(page, study);
  await page.getByRole("toolbar", { name: "Workspace dock" }).waitFor();
  const open = async (name: string) => {
    await page.keyboard.press("Control+o");
    await page.keyboard.type(name);
    await page.keyboard.press("Enter");
  };
  await open("Sermon");
  await page.locator("[data-embed-target]").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Transcribe recording" }).click();

  const models = page.getByRole("dialog", { name: "Voice transcription models" });
  await models.getByText("Tiny", { exact: true }).click();
  await models.getByRole("button", { name: /^Install/ }).click();
  // Nothing is pressed after Install: the transcription has to begin by itself and the dialog to
  // close.
  await page.getByText("Transcribing… 30%").waitFor();
  expect(await models.count()).toBe(0);

  await page.keyboard.press("Control+w");
  await open("Other");
  await page.locator(".cm-content").click();
  await page.keyboard.type("words ");
  await writeFile(`${recording}.heard`, "");
  await page.getByText(/^Transcribed in \d+\.\ds\.$/).waitFor();
  // The empty line before "Next" matters, for Markdown would otherwise take "Next" as part of the
  // quote.
  await expect
    .poll(() => readFile(sermon, "utf8"))
    .toBe(
      [
        "# Sermon",
        "",
        "![[Sermon.wav]]",
        "> [!transcript]- Transcript",
        "> In the beginning",
        "> was the Word.",
        "",
        "Next",
        "",
      ].join("\r\n"),
    );
});
