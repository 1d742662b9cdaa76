import type { Page } from "playwright-core";
import { BOOKS } from "../../shared/bible/books";
import { defaultSettings } from "../../shared/settings";
import { mountComponent } from "../../test/harness/component";
import { measureLongestTask } from "./busy-time";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "the assistant's panel while 200 pieces a second make a reply of 20 KB, longest task",
    limit: 16,
    unit: "ms",
    measure: measurePanel,
  },
];

const PARAGRAPHS = [
  "## What the Letters say\n\n",
  "Grace is *given*, as Ephesians 2:8-9 has it, and **not earned**; see also Romans 5:20. ",
  "What Paul writes there he says again in Titus 3:5, and John had it in John 1:16-17.\n\n",
  "- First read 1 Corinthians 13:4-7 aloud\n- Then write down `one` line\n\n",
];
const REPLY = PARAGRAPHS.join("").repeat(80).slice(0, 20_000);

async function measurePanel(): Promise<number> {
  const settings = defaultSettings();
  settings.ai = {
    defaultProvider: "openai",
    providers: {
      openai: {
        enabled: true,
        defaultModel: "shepherd",
        credentials: [{ id: "k", label: "Home", addedAt: 0 }],
      },
    },
  };
  let conversationId = "";
  process.env.NODE_ENV = "production"; // as the program is built: React takes three times as long else
  const { page, broadcast } = await mountComponent(
    () => import("../../renderer/assistant/AiPanel.stage"),
    "AiPanelStage",
    {
      props: { books: BOOKS },
      size: { width: 384, height: 776 },
      api: {
        settings: { read: async () => settings },
        ai: {
          chat: async (request) => {
            ({ conversationId } = request);
          },
        },
      },
    },
  );
  /** Asks something, and has it answered. */
  async function talk(reply: string): Promise<void> {
    await page.getByRole("textbox").fill("What is grace?");
    await page.getByRole("textbox").press("Enter");
    await page.getByText("Composing…").waitFor();
    await streamReply(page, conversationId, reply);
    await broadcast("ai:event", { conversationId, kind: "done", stopReason: "end" });
  }
  await talk(REPLY.slice(0, 1000)); // each typeface has been used before
  return measureLongestTask(page, () => talk(REPLY));
}

/** From within the page, as 200 calls a second from here would measure themselves. */
function streamReply(page: Page, conversationId: string, reply: string): Promise<void> {
  return page.evaluate(
    ({ reply, conversationId }) =>
      new Promise<void>((resolve) => {
        const begun = performance.now();
        let sent = 0;
        const timer = setInterval(() => {
          const due = Math.min(reply.length, 10 * Math.floor((performance.now() - begun) / 5));
          for (; sent < due; sent += 10) {
            const text = reply.slice(sent, sent + 10);
            window.receiveEvent("ai:event", [{ conversationId, kind: "text-delta", text }]);
          }
          if (sent < reply.length) return;
          clearInterval(timer);
          resolve();
        }, 5);
      }),
    { reply, conversationId },
  );
}
