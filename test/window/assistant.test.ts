import { expect, test } from "vitest";
import type { AiChatEvent } from "../../shared/ai/chat";
import { KEY, startChat } from "../harness/chat";
import { hasKeyring } from "../harness/keyring";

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
    await ask(["Who is my shepherd?"]);
    await expect.poll(async () => (await events()).at(-1)).toMatchObject({ stopReason: "end" });
    expect(textOf(await events())).toBe("The LORD is my shepherd");

    await ask(["Who is my shepherd?", "And then?"]);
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
    JSON.stringify(body.messages).includes("Stop calling tools")
      ? [{ say: "I have found nothing" }]
      : [{ think: "Once more." }, ...new Array(6).fill({ call: "look_everywhere" })],
  );
  await ask(["Where is it?"]);
  await expect.poll(async () => (await events()).at(-1)).toMatchObject({ stopReason: "end" });
  expect(textOf(await events())).toBe("I have found nothing");
  const [, ...turns] = questions; // the first one tested the key
  expect(turns).toHaveLength(3);
});
