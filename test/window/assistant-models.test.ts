import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type ProviderQuestion, type Step, startAiProvider } from "../harness/ai-provider";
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

/** The models that each lists, of which the last one is picked, and whether that calls tools. */
const SERVICES: [models: string[], hasTools: boolean][] = [
  [["gpt-4o", "gpt-5.6"], true], // OpenAI
  [["gpt-6-astra"], false], // OpenAI, always thinking
  [["models/gemini-3-pro-preview"], true], // Google
  [["mistral-large-latest", "mistral-large-2512"], true], // Mistral
  [["meta-llama/Llama-3.3-70B-Instruct-Turbo"], true], // Together AI
  [["google/gemma-3-27b-it"], false], // OpenRouter
  [["gemma3:4b"], false], // Ollama
];

/** Looks the verse up and writes it into the note, or says what it remembers. */
function answer({ body: { model, messages, tools } }: ProviderQuestion): Step[] {
  const { role, content } = messages.at(-1);
  if (!tools) return [{ say: `${model} remembers a psalm.` }];
  if (role === "user") {
    return [{ call: "get_verse", args: { book: "Psalms", chapter: 23, verse: 1 } }];
  }
  if (!content.startsWith("Psalms")) return [{ say: "It is written." }];
  return [{ call: "append_to_note", args: { path: "Ruth.md", body: `${model} reads ${content}` } }];
}

test.runIf(hasKeyring)("every service lists its models, looks things up and writes", async () => {
  const { page, folders } = await startProgram({ env: await startKeyring() });
  await page.evaluate(async () => {
    const { settings, aiKeys } = window.api;
    const stored = await settings.read();
    const entry = { enabled: true, defaultModel: "long-gone", credentials: [] };
    stored.ai = { defaultProvider: "openai-compat", providers: { "openai-compat": entry } };
    await settings.write(stored);
    await aiKeys.add("openai-compat", "Home", "sk-1");
  });
  await page.reload();
  const plan = { notes: { "Ruth.md": "Barley" }, panes: [["Ruth.md"]] };
  const study = await makeStudy(folders.documents, plan);
  await pickStudy(page, study);
  await page.getByRole("button", { name: "AI assistant" }).click();
  const panel = page.getByRole("region", { name: "AI assistant" });
  const ask = async (question: string) => {
    await panel.getByRole("button", { name: "Stop generating" }).waitFor({ state: "detached" });
    await panel.getByRole("textbox").fill(question);
    await page.keyboard.press("Enter");
  };

  let before = "long-gone";
  for (const [models, hasTools] of SERVICES) {
    const { address } = await startAiProvider({ key: "sk-1", models, answer });
    const model = models.at(-1) ?? "";
    await page.keyboard.press("Control+,");
    await page.getByRole("button", { name: "AI", exact: true }).click();
    const card = page.getByRole("region", { name: "OpenAI-compatible (advanced)" });
    await card.getByLabel("API endpoint URL").fill(address);
    await page.keyboard.press("Enter");
    await card.getByRole("button", { name: model }).waitFor();
    await page.keyboard.press("Escape");

    await ask("Are you there?");
    await panel.getByText("Open Settings → AI and pick a different").waitFor();
    await panel.getByRole("button", { name: "Switch model" }).click();
    const options = panel.getByRole("option");
    await expect.poll(() => options.allTextContents()).toEqual([`${before}›`, ...models]);
    await options.last().click();

    await ask("Write into my note who my shepherd is");
    const said = hasTools ? "reads Psalms 23:1 — The LORD is my shepherd" : "remembers a psalm.";
    await expect
      .poll(() => readFile(join(study, "Ruth.md"), "utf8"))
      .toContain(`\n\n${model} ${said}`);
    await panel.getByRole("button", { name: "New chat" }).click();
    before = model;
  }
});
