/*
 * Plays 300 random days of two chats against the real run control, with an invented provider and
 * invented tools, and gathers each broken rule as a fault. `startChat` leads to `takeTurn`, whose
 * calls come back through `runTool`, while the mocked `broadcast` hands the events to `hear`,
 * which notes the cards that can be clicked next. A call's number travels in its arguments and
 * ties these places together. Provider and tools are registered once and look up `day` whenever
 * they are called, so a new day must be in place before it is spent.
 */
import { beforeAll, expect, test, vi } from "vitest";
import type { AiChatEvent, ChatMessage } from "../../shared/ai/chat";
import { makeRandom } from "../../test/harness/random";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { resolveApproval } from "./approvals";
import { cancelChat, cleanupAfterRendererGone, startChat } from "./run-control";
import { toolRegistry } from "./tools/registry";
import { abortFailure, providerRegistry, type ToolCall } from "./turn";

// A spied module keeps its real functions; `broadcast` alone gets another body, in `beforeAll`.
vi.mock("../frame/windows", { spy: true });

const CHATS = ["one", "two"];

let day: Day;

/** Models that call whatever comes to their minds, and people who click, stop and ask again. */
class Day {
  /**
   * Gathered and not thrown: `startChat` catches what a run throws, so a failed assertion in there
   * would pass for a broken model.
   */
  readonly faults: string[] = [];
  readonly log: string[] = [];
  /**
   * Source of all chance in a day, so a seed names the choices to play again. `pick` needs its
   * numbers to stay below 1.
   */
  readonly roll: () => number;
  /**
   * By the number of a call, the signal of the turn that asked for it. `runTool` sees by it
   * whether the run had been stopped before the tool began.
   */
  #signals = new Map<number, AbortSignal>();
  /** Cards that can be clicked: the number of the call by chat and call id. */
  #cards = new Map<string, number>();
  #approved = new Set<number>();
  #runs: Promise<void>[] = [];
  #asked = new Map<string, number>();
  #done = new Map<string, number>();
  /**
   * Counts through both chats, so a number names one call of the day.
   */
  #lastCall = 0;

  constructor(seed: number) {
    this.roll = makeRandom(seed);
  }

  async spend(): Promise<void> {
    for (let i = 0; i < 40; i++) {
      this.#act();
      if (this.roll() < 0.7) await this.pause(); // else two things happen at once
    }
    // Runs may still wait for a click, or in `endOf` for a stop that nobody would send. Without
    // this the next line could wait forever.
    cleanupAfterRendererGone();
    await Promise.all(this.#runs);
    for (const chat of CHATS) {
      // A run that was stopped or replaced by a newer question owes its "done" as well, so the two
      // counts must be equal for each chat.
      const [asked = 0, done = 0] = [this.#asked.get(chat), this.#done.get(chat)];
      if (asked !== done) this.faults.push(`${asked} questions in "${chat}", ${done} times done`);
    }
  }

  #act(): void {
    // One roll decides: 25% ask, 10% stop a chat, 2% lose the window, 43% click if there is a
    // card, and in the rest nothing happens.
    const roll = this.roll();
    const chat = this.pick(CHATS);
    // A map keeps the order of insertion, so this is the card that has waited longest.
    const [card] = this.#cards;
    if (roll < 0.25) this.#ask(chat);
    else if (roll < 0.35) cancelChat(chat);
    else if (roll < 0.37) cleanupAfterRendererGone();
    else if (card && roll < 0.8) this.#click(...card);
  }

  #ask(chat: string): void {
    this.log.push(`ask ${chat}`);
    this.#asked.set(chat, (this.#asked.get(chat) ?? 0) + 1);
    const messages: ChatMessage[] = [{ role: "user", content: "?" }];
    const request = { conversationId: chat, provider: "random", messages, enableTools: true };
    this.#runs.push(startChat(request));
  }

  #click(card: string, call: number): void {
    const [chat = "", callId = ""] = card.split(" ");
    const decision = this.roll() < 0.6 ? "approve" : "decline";
    this.log.push(`${decision} ${card}, call ${call}`);
    // Noted before the approval is resolved, as the tool may look for it as soon as the run goes
    // on.
    if (decision === "approve") this.#approved.add(call);
    this.#cards.delete(card);
    resolveApproval(chat, callId, decision);
  }

  hear(event: AiChatEvent): void {
    const { kind, conversationId } = event;
    this.log.push(JSON.stringify(event));
    if (kind === "done") this.#done.set(conversationId, (this.#done.get(conversationId) ?? 0) + 1);
    if (kind === "tool-call-start" && event.requiresApproval) {
      // Arguments that are no JSON arrive as `null` and give NaN here. Such a card can be clicked
      // like the others.
      this.#cards.set(`${conversationId} ${event.callId}`, Number(event.args?.call));
    }
    if (kind === "tool-call-result") this.#cards.delete(`${conversationId} ${event.callId}`);
  }

  /** A model's turn: words, calls, silence or a failure. */
  async takeTurn(messages: readonly ChatMessage[], signal: AbortSignal) {
    if (signal.aborted) this.faults.push("asked a model after Stop");
    this.#checkHistory(messages);
    await this.pause();
    // A stop during the pause is no fault. The turn ends with the failure that an aborted request
    // gives.
    if (signal.aborted) throw abortFailure();
    // A model that hangs until it is stopped. Nothing is awaited since the check above, so the
    // abort can't slip by before `endOf` listens.
    if (this.roll() < 0.05) await endOf(signal);
    if (this.roll() < 0.05) throw new Error("overloaded");
    const toolCalls: ToolCall[] = [];
    while (this.roll() < 0.7) {
      const call = ++this.#lastCall;
      this.#signals.set(call, signal);
      // No tool is registered as "fly": models invent names too.
      const name = this.pick(["get_verse", "get_chapter", "clear_note", "delete_note", "fly"]);
      // Half of the calls come without an id, yet the history must still pair each call with its
      // answer.
      const id = this.roll() < 0.5 ? "" : `id-${call}`;
      toolCalls.push({ id, name, arguments: this.roll() < 0.05 ? "{" : JSON.stringify({ call }) });
    }
    return { text: "", toolCalls, finishReason: null };
  }

  /** Providers refuse a history in which a call is not answered at once. */
  #checkHistory(messages: readonly ChatMessage[]): void {
    messages.forEach((message, i) => {
      if (message.role !== "assistant") return;
      const ids = message.tool_calls?.map(({ id }) => id) ?? [];
      const answers = messages.slice(i + 1, i + 1 + ids.length);
      // An entry that is no tool message becomes `false`. Ids "a,b" followed by an answer to "a"
      // and a user's message give "a,false", which differs and is a fault. Order counts as well.
      const answered = answers.map((answer) => answer.role === "tool" && answer.tool_call_id);
      if (String(ids) !== String(answered)) this.faults.push(`${ids} answered by ${answered}`);
    });
  }

  async runTool(name: string, call: number): Promise<void> {
    this.log.push(`run ${name}, call ${call}`);
    // Looked at on entry alone: a tool that has begun may go on to its end after a stop.
    if (this.#signals.get(call)?.aborted) this.faults.push(`call ${call} began after Stop`);
    if (name === "delete_note" && !this.#approved.has(call))
      this.faults.push(`call ${call} unasked`);
    await this.pause();
    if (this.roll() < 0.1) throw new Error("a broken tool");
  }

  async pause(): Promise<void> {
    // Waits up to five rounds of the event loop: a roll of 0.5 gives 3 and so two rounds, one of
    // 0.1 gives none. The uneven waits shuffle the order in which runs, tools and clicks meet.
    for (let i = this.roll() * 6; i > 1; i--) await new Promise((resolve) => setImmediate(resolve));
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.roll() * items.length)] as Item;
  }
}

/** Fails when the run is stopped. */
function endOf(signal: AbortSignal): Promise<never> {
  return new Promise((_resolve, reject) => {
    signal.addEventListener("abort", () => reject(abortFailure()));
  });
}

beforeAll(async () => {
  const folder = await makeTemporaryFolder("file");
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  vi.mocked(broadcast).mockImplementation((...[, event]) => day.hear(event as AiChatEvent));
  for (const name of ["get_verse", "get_chapter", "clear_note", "delete_note"]) {
    toolRegistry.register({
      name,
      kind: "bible",
      parallelGroup: name.startsWith("get") ? "read" : "sequential",
      parse: (args) => args,
      async execute(args) {
        await day.runTool(name, Number((args as { call?: unknown }).call));
        return { ok: true, result: "", summary: "" };
      },
      async preview() {
        await day.pause();
        return { preview: "" };
      },
    });
  }
  providerRegistry.register({
    id: "random",
    authType: "none",
    runTurn: ({ messages }, { signal }) => day.takeTurn(messages, signal),
  });
});

test("ends each run once, answers each call, and runs nothing declined or stopped", async () => {
  for (let seed = 1; seed <= 300; seed++) {
    day = new Day(seed);
    await day.spend();
    // The seed and the log of the day become the message, so a failure shows what led to it.
    expect(day.faults, `day ${seed}:\n${day.log.join("\n")}`).toEqual([]);
  }
});
