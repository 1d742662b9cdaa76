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
  "Think for long": [{ say: "In the days" }, "fall silent"],
};

test.runIf(hasKeyring)("a person talks with the assistant beside their note", async () => {
  const answer = ({ body }: ProviderQuestion) => {
    const { role, content } = body.messages.at(-1);
    return role === "tool" ? [{ say: "As you wish." }] : (ANSWERS[content] ?? []);
  };
  const { program, questions } = await startChat("openai-compat", answer, { pauseMs: 30 });
  const { page, folders } = program;
  await page.evaluate(async () => {
    const stored = await window.api.settings.read();
    await window.api.settings.write({
      ...stored,
      ai: { ...stored.ai, defaultProvider: "openai-compat" },
    });
  });
  await page.reload();
  const { readNote, left, right } = await openInTwoPanes(page, folders.documents, "Barley");
  await left.click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type(" and wheat");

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
  await expect.poll(readNote).toContain("> And she went, and came, and gleaned");
  await expect.poll(readNote).toContain("— [[Ruth 2:3]] (KJV)");

  const input = panel.getByRole("textbox", { name: "Message to the assistant" });
  await input.fill("Delete this note");
  await input.press("Enter");
  await panel.getByRole("button", { name: "Delete…" }).click();
  await panel.getByRole("button", { name: "Confirm delete" }).waitFor();
  expect(await readNote()).toContain("Barley");
  await panel.getByRole("button", { name: "Decline" }).click();
  await panel.getByText("Declined by user").waitFor();
  await panel.getByText("As you wish.").waitFor();

  // What was written until the person stopped it, is theirs.
  await input.fill("Write on");
  await input.press("Enter");
  await expect.poll(() => right.textContent()).toContain("and oil and oil");
  expect(await readNote()).not.toContain("oil");
  await input.press("Escape");
  await expect.poll(readNote).toMatch(/\n\nand oil and oil[ andoil]*$/);

  // A chat goes on while something else shows.
  await input.fill("Think for long");
  await input.press("Enter");
  await page.getByRole("button", { name: "AI assistant" }).click();
  await panel.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "AI assistant" }).click();
  await panel.getByText("In the days").waitFor();
  await input.press("Escape");
  await questions.at(-1)?.ended;
  await panel.getByRole("button", { name: "Stop generating" }).waitFor({ state: "detached" });
  await panel.getByRole("button", { name: "New chat" }).click();
  await panel.getByRole("heading", { name: "Ask anything." }).waitFor();
});
