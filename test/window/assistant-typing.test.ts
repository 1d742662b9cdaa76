import { readFile, writeFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Step } from "../harness/ai-provider";
import { startChat } from "../harness/chat";
import { hasKeyring } from "../harness/keyring";
import { openInTwoPanes } from "../harness/two-panes";

const TEXT = "# Ruth\n\nIn the days of the judges\n\nBarley harvest\n";
const BODY = "Intreat me not to leave thee, or to return from following after thee. "
  .repeat(8)
  .trim();
const WRITTEN = `${TEXT.trimEnd()}\n\n${BODY}`;

interface Scene {
  page: Page;
  note: string;
}

/** What a person, or another program, does while the assistant types, and what the file says then. */
const MEANWHILE: [string, (scene: Scene) => unknown, string][] = [
  [
    "types in another paragraph",
    async ({ page }) => {
      await page.locator(".cm-line", { hasText: "judges" }).first().click();
      await page.keyboard.press("End");
      await page.keyboard.type(" there was a famine", { delay: 20 });
    },
    WRITTEN.replace("judges", "judges there was a famine"),
  ],
  [
    "types behind it",
    async ({ page }) => {
      await page.keyboard.press("Control+End");
      await page.keyboard.press("Enter");
      await page.keyboard.type("So they two went", { delay: 20 });
    },
    `${WRITTEN}\nSo they two went`,
  ],
  [
    "deletes all there is",
    async ({ page }) => {
      await page.keyboard.press("Control+a");
      await page.keyboard.press("Delete");
    },
    BODY,
  ],
  [
    "takes a word back",
    async ({ page }) => {
      await page.keyboard.press("Control+Home");
      await page.keyboard.type("Naomi");
      await page.keyboard.press("Control+z");
    },
    WRITTEN,
  ],
  [
    "looks at the note in all its views",
    async ({ page }) => {
      for (const _view of ["page", "map", "slides", "source", "live"]) {
        await page.keyboard.press("Control+e");
        await sleep(150);
      }
    },
    WRITTEN,
  ],
  [
    "closes the tab and opens the note again",
    async ({ page }) => {
      await page.keyboard.press("Control+w");
      await sleep(200);
      await page.keyboard.press("Control+o");
      await page.keyboard.type("Ruth");
      await page.keyboard.press("Enter");
    },
    WRITTEN,
  ],
  [
    "writes into the file from elsewhere",
    ({ note }) => writeFile(note, TEXT.replace("Barley", "Wheat")),
    WRITTEN.replace("Barley", "Wheat"),
  ],
  [
    "begins another note, and comes back",
    async ({ page }) => {
      await page.keyboard.press("Control+n");
      await sleep(500);
      await page.keyboard.press("Control+w");
    },
    WRITTEN,
  ],
];

test.runIf(hasKeyring)(
  "what a person does while the assistant types, stays",
  async () => {
    let call: Step = { call: "append_to_note", args: { path: "Ruth.md", body: BODY } };
    const { program, ask, events } = await startChat(
      "openai-compat",
      ({ body }) => (body.messages.at(-1).role === "tool" ? [{ say: "Done" }] : [call]),
      { pauseMs: 30 },
    );
    const { page, folders } = program;
    const { study, note, left, right } = await openInTwoPanes(page, folders.documents, TEXT);
    const expectFile = (text: string, message: string) =>
      expect.poll(() => readFile(note, "utf8"), { message }).toBe(text);

    /** Lets the assistant write in the note as at first, and acts when that begins to show. */
    const writeTogether = async (name: string, beginning: string, act: () => unknown) => {
      await writeFile(note, TEXT);
      await expect
        .poll(() => left.textContent(), { message: name })
        .toMatch(/judgesBarley harvest$/);
      await left.click();
      const heard = (await events()).length;
      await ask(["Write on"], study);
      await expect.poll(() => left.textContent(), { message: name }).toContain(beginning);
      expect(await readFile(note, "utf8")).toBe(TEXT);
      await act();
      const findLast = async () => (await events()).slice(heard).at(-1)?.kind;
      await expect.poll(findLast, { message: name }).toBe("done");
    };
    for (const [name, act, after] of MEANWHILE) {
      await writeTogether(name, "Intreat", () => act({ page, note }));
      await expectFile(after, name);
    }

    const args = { path: "Ruth.md", old_string: "judges", new_string: `kings. ${BODY}` };
    call = { call: "edit_note", args };
    await writeTogether("an edit", "the kings", () => right.click());
    await expectFile(TEXT.replace("judges", args.new_string), "an edit");
    await page.keyboard.press("Control+z"); // in the pane that has only been looked at
    await expectFile(TEXT, "an edit that is taken back");
  },
  120_000,
);
