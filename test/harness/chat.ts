/*
 * Starts the program against a test AI provider and gives tests a way to chat through the window's
 * own API. startChat brings up provider, keyring and program in that order, since the program is
 * started with the keyring's environment, then sets up the provider from inside the page. It
 * returns ask to send messages and events to read what came back.
 */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { AiChatEvent } from "../../shared/ai/chat";
import { type ProviderQuestion, type Step, startAiProvider } from "./ai-provider";
import { startKeyring } from "./keyring";
import { startProgram } from "./program";

export const KEY = "sk-only-for-the-keychain";

/** The program with a provider whose key it has stored and tested. Its machine needs a keyring. */
export async function startChat(
  provider: string,
  answer: (question: ProviderQuestion) => Step[],
  { pauseMs = 0 } = {},
) {
  const { address, questions } = await startAiProvider({ key: KEY, answer, pauseMs });
  const program = await startProgram({ env: await startKeyring() });
  const tested = await program.page.evaluate(
    async ({ provider, address, key }) => {
      const { settings, aiKeys } = window.api;
      // Changes one entry of the settings as read, so the other providers are written back as they
      // were.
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

  // Listening starts before ask is handed out, so no event of a chat it sends can be missed.
  const events = await hearEvents(program.page);
  /** Sends a conversation, about an open study if one is named. */
  const ask = (contents: string[], studyRoot?: string) =>
    program.page.evaluate(
      ({ provider, contents, studyRoot }) => {
        const messages = contents.map((content) => ({ role: "user" as const, content }));
        const conversation = { conversationId: "c", provider, messages, studyRoot };
        return window.api.ai.chat({ ...conversation, enableTools: true });
      },
      { provider, contents, studyRoot },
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
  // The array stays in the page and is never emptied: each call copies what it holds by then,
  // earlier chats included.
  return () => heard.jsonValue();
}
