/*
 * Has a passage of a note rewritten by a scripted AI provider and checks that the file keeps the
 * old words until the new ones are kept. `ENDINGS` is a table of replies, acts and expected files,
 * and one long test runs through it in a single program with two panes. Each round resets the file
 * from outside, starts the rewrite, acts once the first new words show, and then compares the file
 * and the bar. Two more passes follow, one by keys alone and one over a list.
 */
import { writeFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Step } from "../harness/ai-provider";
import { startChat } from "../harness/chat";
import { hasKeyring } from "../harness/keyring";
import { openInTwoPanes } from "../harness/two-panes";

const OLD = "In the days of the judges, so to speak, there was a famine.";
const NEW =
  "When the judges ruled, there was a famine in the land, and a man of Bethlehem left it.";
/**
 * Builds the whole file around the passage. `end` differs only where something is typed below it.
 */
const note = (passage: string, end = "Barley harvest") => `# Ruth\n\n${passage}\n\n${end}\n`;

/**
 * Splits before each space, so the space stays with the word after it: "When", " the", " judges".
 * Joined again, the 18 pieces give `NEW` exactly.
 */
const REPLY: Step[] = NEW.split(/(?= )/).map((say) => ({ say }));
/**
 * Returns an act that still waits for its page, so the table can be written before there is one.
 */
const press = (name: string) => (page: Page) => page.getByRole("button", { name }).click();
/**
 * The "Keep" button is taken as the sign that the reply has come to its end.
 */
const isDone = (page: Page) => page.getByRole("button", { name: "Keep" }).waitFor();
const undo = (page: Page) => page.keyboard.press("Control+z");
const hasFocus = (element: Element) => element === document.activeElement;

interface Ending {
  /**
   * When left out, the reply is `REPLY`.
   */
  steps?: Step[];
  /** What the person does, one after another, from when the first new words show. */
  acts: ((page: Page) => unknown)[];
  after: string;
  /** Whether the bar is still there. */
  isOpen?: boolean;
}

/** Each way in which a rewrite can end, and what the file says then. */
const ENDINGS: Record<string, Ending> = {
  "kept, it stays": { acts: [isDone, press("Keep")], after: note(NEW) },
  "a fence that has come with it goes": {
    steps: [{ say: "```\n" }, ...REPLY, { say: "\n```" }],
    acts: [isDone, press("Keep")],
    after: note(NEW),
  },
  "one step takes it back": { acts: [isDone, press("Keep"), undo], after: note(OLD) },
  "discarded, the old words are back": { acts: [isDone, press("Discard")], after: note(OLD) },
  "and a discarded one comes back": {
    acts: [isDone, (page) => page.keyboard.press("Escape"), undo],
    after: note(NEW),
  },
  "stopped, it leaves nothing": { acts: [press("Stop")], after: note(OLD) },
  "nor with Escape": { acts: [(page) => page.keyboard.press("Escape")], after: note(OLD) },
  "nor when the editor goes": {
    acts: [
      async (page) => {
        // Takes the editor away and brings it back while the reply is under way. Neither the going
        // nor the coming back may leave any new words in the file.
        for (let i = 0; i < 5; i++) {
          await page.keyboard.press("Control+e");
          await sleep(300);
        }
      },
    ],
    after: note(OLD),
  },
  "a failure says why": {
    steps: [...REPLY.slice(0, 3), { fail: "Out of oil" }],
    acts: [(page) => page.getByRole("alert").getByText("Out of oil").waitFor()],
    after: note(OLD),
    isOpen: true,
  },
  "a reply that is cut short says so": {
    steps: [...REPLY, { cutShort: true }],
    acts: [(page) => page.getByText("The end is missing").waitFor(), press("Keep")],
    after: note(NEW),
  },
  "keys that would replace it do nothing": {
    acts: [
      async (page) => {
        // Sent while the reply is still coming in. If one of them got through, the kept text would
        // differ from `NEW`.
        for (const key of ["x", "Delete", "Enter"]) await page.keyboard.press(key);
      },
      isDone,
      press("Keep"),
    ],
    after: note(NEW),
  },
  "what is typed above and below stays": {
    acts: [
      async (page) => {
        // Goes to the end of the first line, so the heading becomes "# Ruth and Naomi".
        await page.keyboard.press("Control+Home");
        await page.keyboard.press("End");
        // The delay spreads the keys out, so that they fall between the pieces of the reply.
        await page.keyboard.type(" and Naomi", { delay: 20 });
        // Takes the last editor on the page, so words typed there have to hold as well. Discarding
        // must then bring back the old passage alone and leave both additions.
        await page.locator(".cm-content").last().getByText("Barley harvest").click();
        await page.keyboard.press("End");
        await page.keyboard.type(" begins", { delay: 20 });
      },
      isDone,
      press("Discard"),
    ],
    after: note(OLD, "Barley harvest begins").replace("# Ruth", "# Ruth and Naomi"),
  },
};

test.runIf(hasKeyring)(
  "the file holds the old words until the new ones are complete",
  async () => {
    // The provider reads this variable through the closure, so each round can change the reply
    // without a new program.
    let steps = REPLY;
    const { program, questions } = await startChat("openai-compat", () => steps, { pauseMs: 40 });
    const { page, folders } = program;
    await page.evaluate(async () => {
      const settings = await window.api.settings.read();
      settings.ai.defaultProvider = "openai-compat";
      await window.api.settings.write(settings);
    });
    // The page starts again and so comes up with the provider that was just written to the
    // settings.
    await page.reload();
    const {
      note: file,
      left,
      right,
      readNote,
    } = await openInTwoPanes(page, folders.documents, note(OLD));
    const bar = page.getByRole("dialog", { name: "AI actions" });
    for (const [name, ending] of Object.entries(ENDINGS)) {
      await writeFile(file, note(OLD));
      // Both panes must show the reset text before the next rewrite starts, or the round would
      // begin with what the last one left.
      for (const editor of [left, right]) {
        await expect
          .poll(() => editor.textContent(), { message: name })
          .toMatch(/Ruth.*famine.*harvest$/);
        await expect.poll(() => editor.textContent(), { message: name }).toContain(OLD);
      }
      steps = ending.steps ?? REPLY;
      // Three clicks select the whole passage.
      await left.getByText(OLD).click({ clickCount: 3 });
      await page.getByRole("button", { name: "Make it Better" }).click();
      // The new words already show in the other pane, while the file, read right after, still has
      // the old ones.
      await expect.poll(() => right.textContent(), { message: name }).toContain("When the");
      expect(await readNote(), name).toBe(note(OLD));
      for (const act of ending.acts) await act(page);
      await expect.poll(readNote, { message: name }).toBe(ending.after);
      await expect.poll(() => bar.count(), { message: name }).toBe(ending.isOpen ? 1 : 0);
      // A bar left open would stand in the way of the next round.
      if (ending.isOpen) await page.keyboard.press("Escape");
    }

    // The same by keys alone.
    await writeFile(file, note(OLD));
    // The last round left "harvest begins", so `harvest$` can't match until the reset has arrived.
    await expect.poll(() => left.textContent()).toMatch(/Ruth.*famine.*harvest$/);
    await left.getByText(OLD).click();
    // Selects the line, opens the context menu and picks an entry, all without the mouse.
    for (const key of ["Home", "Shift+End", "Shift+F10", "ArrowUp", "Enter"]) {
      await page.keyboard.press(key);
    }
    // Typed any sooner, the words would go into the note and not into the bar.
    await expect.poll(() => bar.getByRole("textbox").evaluate(hasFocus)).toBe(true);
    await page.keyboard.type("In rhyme");
    await page.keyboard.press("Enter");
    await isDone(page);
    await page.keyboard.press("Enter");
    await expect.poll(readNote).toBe(note(NEW));

    // The first of several items has its mark with it.
    await writeFile(file, "- Barley\n- Wheat\n");
    // Lines are joined without a break in `textContent`, hence "Barley- Wheat".
    await expect.poll(() => left.textContent()).toBe("- Barley- Wheat");
    for (const key of ["Control+Home", "Home", "Shift+ArrowDown", "Shift+End"]) {
      await page.keyboard.press(key);
    }
    await page.getByRole("button", { name: "Make it Better" }).click();
    await isDone(page);
    // The question must carry the first item's "- " too, and not begin at the word after it.
    expect(questions.at(-1)?.body.messages.at(-1).content).toContain("- Barley\n- Wheat");
    // The selection ended before the last line break, so that stays when the list is replaced.
    await expect.poll(readNote).toBe(`${NEW}\n`);
  },
  240_000,
);
