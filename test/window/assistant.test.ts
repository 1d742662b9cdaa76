import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { AiChatEvent } from "../../shared/ai/chat";
import { type ProviderQuestion, type Step, startAiProvider } from "../harness/ai-provider";
import { hasKeyring, startKeyring } from "../harness/keyring";
import { startProgram } from "../harness/program";

const KEY = "sk-only-for-the-keychain";

/** The program with a provider whose key it has stored and tested. */
async function startChat(provider: string, answer: (question: ProviderQuestion) => Step[]) {
  const { address, questions } = await startAiProvider({ key: KEY, answer });
  const program = await startProgram({ env: await startKeyring() });
  const tested = await program.page.evaluate(
    async ({ provider, address, key }) => {
      const { settings, aiKeys } = window.api;
      const stored = await settings.read();
      stored.ai.providers[provider] = {
        enabled: true,
        baseUrl: address,
        defaultModel: "shepherd",
        credentials: [],
      };
      await settings.write(stored);
      const { id } = await aiKeys.add(provider, "Home", key);
      return [await aiKeys.keychainAvailable(), await aiKeys.test(provider, id)];
    },
    { provider, address, key: KEY },
  );
  expect(tested).toEqual([true, { ok: true }]);

  const events = await hearEvents(program.page);
  const ask = (...contents: string[]) =>
    program.page.evaluate(
      ({ provider, contents }) => {
        const messages = contents.map((content) => ({ role: "user" as const, content }));
        return window.api.ai.chat({ conversationId: "c", provider, messages, enableTools: true });
      },
      { provider, contents },
    );
  return { program, questions, events, ask };
}

/** All that the window has heard of chats since. */
async function hearEvents(page: Page): Promise<() => Promise<AiChatEvent[]>> {
  const heard = await page.evaluateHandle(() => {
    const events: AiChatEvent[] = [];
    window.api.ai.onEvent((event) => void events.push(event));
    return events;
  });
  return () => heard.jsonValue();
}

function textOf(events: AiChatEvent[]): string {
  return events.map((event) => (event.kind === "text-delta" ? event.text : "")).join("");
}

test.runIf(hasKeyring)(
  "an answer streams in, the next is stopped, and no one sees the key",
  async () => {
    const { program, questions, events, ask } = await startChat("openai-compat", ({ body }) =>
      body.messages.length === 1
        ? [{ say: "The LORD is my shepherd" }]
        : [{ say: "I shall" }, "fall silent"],
    );
    await ask("Who is my shepherd?");
    await expect.poll(async () => (await events()).at(-1)).toMatchObject({ stopReason: "end" });
    expect(textOf(await events())).toBe("The LORD is my shepherd");

    await ask("Who is my shepherd?", "And then?");
    await expect.poll(async () => textOf(await events())).toBe("The LORD is my shepherdI shall");
    await program.page.evaluate(() => window.api.ai.cancelChat("c"));
    await questions.at(-1)?.ended;
    await expect
      .poll(async () => (await events()).at(-1))
      .toMatchObject({ stopReason: "cancelled" });
    expect(JSON.stringify(await events()) + program.output()).not.toContain(KEY);
  },
);

test.runIf(hasKeyring)("a model that thinks and calls without end is made to answer", async () => {
  const { questions, events, ask } = await startChat("anthropic", ({ body }) =>
    body.system // with which the program has told it to stop
      ? [{ say: "I have found nothing" }]
      : [{ think: "Once more." }, ...new Array(6).fill({ call: "look_everywhere" })],
  );
  await ask("Where is it?");
  await expect.poll(async () => (await events()).at(-1)).toMatchObject({ stopReason: "end" });
  expect(textOf(await events())).toBe("I have found nothing");
  const [, ...turns] = questions; // the first one tested the key
  expect(turns).toHaveLength(3);
});
