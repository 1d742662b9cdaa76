import { expect, test } from "vitest";
import { startAiProvider } from "../harness/ai-provider";
import { hasKeyring, startKeyring } from "../harness/keyring";
import { startProgram } from "../harness/program";
import { makeStudy, pickStudy } from "../harness/study";

test.runIf(hasKeyring)(
  "a key gets an answer years later, from whichever models there are",
  async () => {
    const { address, questions } = await startAiProvider({
      key: "sk-ant-1",
      models: ["claude-ode-9", "claude-psalm-9"],
      answer: ({ body }) => [{ say: `I am ${body.model}.` }],
    });
    const { page, folders } = await startProgram({ env: await startKeyring() });
    await page.evaluate(async (baseUrl) => {
      const { settings } = window.api;
      const stored = await settings.read();
      stored.ai.providers.anthropic = { enabled: true, baseUrl, credentials: [] };
      await settings.write(stored);
    }, address);
    await page.reload();
    const study = await makeStudy(folders.documents, {
      notes: { "Ruth.md": "Barley" },
      panes: [["Ruth.md"]],
    });
    await pickStudy(page, study);

    const assistant = page.getByRole("button", { name: "AI assistant" });
    await assistant.waitFor();
    await page.keyboard.press("Control+,");
    await page.getByRole("button", { name: "AI", exact: true }).click();
    const card = page.getByRole("region", { name: "Anthropic", exact: true });
    await card.getByLabel("API key", { exact: true }).fill("sk-ant-1");
    await page.keyboard.press("Enter");
    await card.getByRole("button", { name: "claude-psalm-9" }).waitFor();
    await page.keyboard.press("Escape");

    // One press, one choice, and the question goes on where it was begun.
    await assistant.click();
    const panel = page.getByRole("region", { name: "AI assistant" });
    await panel.getByRole("button", { name: "Switch to Anthropic" }).click();
    await page.keyboard.type("Who are ");
    const models = panel.getByRole("listbox", { name: "Available models" });
    await expect
      .poll(() => models.getByRole("option").allTextContents())
      .toEqual(["claude-ode-9", "claude-psalm-9"]);
    await models.getByRole("option", { name: "claude-psalm-9" }).click();
    await page.keyboard.type("you?");
    await page.keyboard.press("Enter");
    await panel.getByText("I am claude-psalm-9.").waitFor();
    expect(questions.at(-1)?.body.messages.at(-1)).toEqual({
      role: "user",
      content: "Who are you?",
    });

    // That one has gone, too.
    await page.evaluate(async () => {
      const { settings } = window.api;
      const stored = await settings.read();
      Object.assign(stored.ai.providers.anthropic ?? {}, { defaultModel: "claude-sonnet-4-6" });
      await settings.write(stored);
    });
    await page.reload();
    await pickStudy(page, study);
    await assistant.click();
    await page.keyboard.type("And you?");
    await page.keyboard.press("Enter");
    await panel.getByText(`The provider doesn't recognize model "claude-sonnet-4-6".`).waitFor();
    await panel.getByRole("button", { name: "Switch model" }).click();
    await models.getByRole("option", { name: "claude-ode-9" }).click();
    await page.keyboard.type("Once more");
    await page.keyboard.press("Enter");
    await panel.getByText("I am claude-ode-9.").waitFor();
  },
);
