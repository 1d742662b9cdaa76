import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { ProviderQuestion, Step } from "../harness/ai-provider";
import { startChat } from "../harness/chat";
import { hasKeyring } from "../harness/keyring";
import { openInTwoPanes } from "../harness/two-panes";

/** What the model answers, by the last thing that it was told. */
const ANSWERS: Record<string, Step[]> = {
  "Who gleaned? Write that down": [{ say: "Ruth did, as Ruth 2:3 tells." }],
  "Delete this note": [{ call: "delete_note", args: { path: "Ruth.md" } }],
  "Write on": [{ call: "append_to_note", args: { path: "Ruth.md", body: "and oil ".repeat(99) } }],
  "Open Ruth 2 and explain it": [{ call: "open_chapter", args: { book: "Ruth", chapter: 2 } }],
  "Think for long": [{ say: "In the days" }, "fall silent"],
};

/** The program with a model that is chosen to answer. */
async function openChat(answer: (question: ProviderQuestion) => Step[], pauseMs = 0) {
  const { program, questions } = await startChat("openai-compat", answer, { pauseMs });
  const { page, folders } = program;
  await page.evaluate(async () => {
    const stored = await window.api.settings.read();
    await window.api.settings.write({
      ...stored,
      ai: { ...stored.ai, defaultProvider: "openai-compat" },
    });
  });
  await page.reload();
  return { page, folders, questions };
}

function findFields(panel: Locator) {
  const input = panel.getByRole("textbox", { name: "Message to the assistant" });
  const stopButton = panel.getByRole("button", { name: "Stop generating" });
  return {
    input,
    stopButton,
    async ask(question: string) {
      await stopButton.waitFor({ state: "detached" }); // until then a question stays in its field
      await input.fill(question);
      await input.press("Enter");
    },
  };
}

test.runIf(hasKeyring)("a person talks with the assistant beside their note", async () => {
  const answer = ({ body }: ProviderQuestion) => {
    const { role, content } = body.messages.at(-1);
    return role === "tool" ? [{ say: "As you wish." }] : (ANSWERS[content] ?? []);
  };
  const { page, folders, questions } = await openChat(answer, 30);
  const { readNote, left, right } = await openInTwoPanes(page, folders.documents, "Barley");
  await left.click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type(" and wheat");
  await page.keyboard.press("Control+Shift+ArrowLeft"); // what is taken over leaves these words

  await page.getByRole("button", { name: "AI assistant" }).click();
  const panel = page.getByRole("region", { name: "AI assistant" });
  await page.keyboard.type("Who gleaned? Write that down"); // at once, while the panel opens
  await panel.getByRole("heading", { name: "Ask anything." }).waitFor();
  await page.keyboard.press("Enter");
  await panel.getByText("Saved to Ruth.md ✓").waitFor();
  const system = questions.at(-1)?.body.messages[0].content;
  expect(system).toContain('<active-note path="Ruth.md">\nBarley and wheat\n</active-note>');
  const withReply = "Barley and wheat\n\nRuth did, as Ruth 2:3 tells.";
  expect(await readNote()).toBe(withReply);
  await expect.poll(() => right.textContent()).toContain("as Ruth 2:3 tells.");

  // By keyboard alone, as by mouse.
  await panel.getByRole("button", { name: "Ruth 2:3" }).focus();
  await page.keyboard.press("Enter");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await panel.getByText("Inserted ✓").waitFor();
  await expect
    .poll(readNote)
    .toContain("Barley and wheat\n\n> And she went, and came, and gleaned");
  await expect.poll(readNote).toContain("— [[Ruth 2:3]] (KJV)");

  const { input, stopButton, ask } = findFields(panel);
  await ask("Delete this note");
  await panel.getByRole("button", { name: "Delete…" }).click();
  await panel.getByRole("button", { name: "Confirm delete" }).waitFor();
  expect(await readNote()).toContain("Barley");
  await panel.getByRole("button", { name: "Decline" }).click();
  await panel.getByText("Declined by user").waitFor();
  await panel.getByText("As you wish.").waitFor();

  // What was written until the person stopped it, is theirs.
  await ask("Write on");
  await expect.poll(() => right.textContent()).toContain("and oil and oil");
  expect(await readNote()).not.toContain("oil");
  await input.press("Escape");
  await expect.poll(readNote).toMatch(/\n\nand oil and oil[ andoil]*$/);

  // The chapter that the assistant opens has a sidebar of its own, which hides no answer.
  await ask("Open Ruth 2 and explain it");
  await page.getByRole("tab", { name: "Ruth 2", selected: true }).waitFor();
  await panel.getByText("As you wish.").nth(1).waitFor();
  const button = page.getByRole("button", { name: "AI assistant" });
  const chapterSidebar = page.getByLabel("Right sidebar").getByLabel("Filter books");
  await button.click();
  await chapterSidebar.waitFor();
  await button.click();
  await page.keyboard.type("Who");
  await expect.poll(() => input.inputValue()).toBe("Who");
  await page.getByRole("tab", { name: "Ruth", exact: true }).first().click();
  await panel.waitFor();
  await page.getByRole("tab", { name: "Ruth 2" }).click();
  await chapterSidebar.waitFor();
  await page.getByRole("tab", { name: "Ruth", exact: true }).first().click();

  // A chat goes on while something else shows.
  await ask("Think for long");
  await page.getByRole("button", { name: "AI assistant" }).click();
  await panel.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "AI assistant" }).click();
  await panel.getByText("In the days").waitFor();
  await input.press("Escape");
  await questions.at(-1)?.ended;
  await stopButton.waitFor({ state: "detached" });
  await panel.getByRole("button", { name: "New chat" }).click();
  await panel.getByRole("heading", { name: "Ask anything." }).waitFor();
});

test.runIf(hasKeyring)(
  "a long sermon stands in its note once, however often it is cut",
  async () => {
    const words = Array.from({ length: 6001 }, (_, i) => `w${i}`);
    const write = (path: string, from: number, to: number) =>
      JSON.stringify({ path, body: words.slice(from, to).join(" ") });
    const cut = (args: string): Step[] => [
      { call: "append_to_note", args: args.slice(0, -2) },
      { cutShort: true },
    ];
    const replies: Step[][] = [
      [{ call: "append_to_note", args: write("/Ruth.md", 0, 2000) }], // no path of the study
      cut(write("Ruth.md", 0, 2500)),
      cut(write("Ruth.md", 2500, 5000)),
      [{ call: "append_to_note", args: write("Ruth.md", 5000, 6000) }],
      [{ say: "It is all there." }],
      [{ call: "append_to_note", args: write("/Ruth.md", 6000, 6001) }],
      [{ say: "Let me see" }, "fall silent"],
    ];
    const { page, folders } = await openChat(() => replies.shift() ?? []);
    const { readNote, left } = await openInTwoPanes(page, folders.documents, "Barley");
    await left.click();
    await page.getByRole("button", { name: "AI assistant" }).click();
    const panel = page.getByRole("region", { name: "AI assistant" });
    const { ask, input } = findFields(panel);
    await ask("Write a sermon on Ruth into my note");
    await panel.getByText("The end is missing").waitFor();
    await ask("Go on");
    await panel.getByText("The end is missing").nth(1).waitFor();
    await ask("Go on");
    await panel.getByText("It is all there.").waitFor();

    // The last word comes to no end, and its note has closed by then.
    await ask("Go on");
    await panel.getByText("Let me see").waitFor();
    await left.click();
    for (let i = 0; i < 2; i++) await page.keyboard.press("Control+w");
    await left.waitFor({ state: "detached" });
    await input.press("Escape");
    await expect.poll(async () => (await readNote())?.match(/\w+/g)).toEqual(["Barley", ...words]);
  },
);
