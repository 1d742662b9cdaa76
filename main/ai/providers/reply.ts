import type { ThoughtfulBlock, ToolCall, TurnContext, TurnResult } from "../turn";

const THOUGHTS_START = "<think>";
const THOUGHTS_END = "</think>";

/** A model's reply as it grows. The windows hear of each piece. */
export class Reply {
  text = "";
  /** By their place in the stream. */
  readonly toolCalls = new Map<number, ToolCall>();
  /** All that is to go back when the model has thought, by its place. */
  readonly blocks = new Map<number, ThoughtfulBlock>();
  hasThoughts = false;
  /** Why the model doesn't answer, in its words. */
  refusal = "";
  finishReason: TurnResult["finishReason"] = null;
  /** Whether the provider has said that the reply is over, for whatever reason. */
  isOver = false;
  inputTokens: number | undefined;
  outputTokens: number | undefined;
  /** What has come while the reply may still begin with thoughts; `null` afterwards. */
  #beginning: string | null = "";

  constructor(
    readonly conversationId: string,
    readonly emit: TurnContext["emit"],
  ) {}

  /** Takes the next words. Thoughts that some services send as the reply's beginning are left out. */
  addText(text: unknown): void {
    if (typeof text !== "string" || text === "") return;
    if (this.#beginning === null) {
      this.#say(text);
      return;
    }
    let beginning = (this.#beginning + text).trimStart();
    for (let end = findThoughtsEnd(beginning); end > 0; end = findThoughtsEnd(beginning)) {
      beginning = beginning.slice(end).trimStart();
    }
    if (beginning.startsWith(THOUGHTS_START)) {
      this.#beginning = THOUGHTS_START + beginning.slice(-THOUGHTS_END.length); // enough to find their end
    } else if (THOUGHTS_START.startsWith(beginning)) {
      this.#beginning = beginning;
    } else {
      this.#beginning = null;
      this.#say(beginning);
    }
  }

  #say(text: string): void {
    this.text += text;
    this.emit({ kind: "text-delta", conversationId: this.conversationId, text });
  }

  /** Shows the arguments of a call as far as they have come, once it is known which call it is. */
  showArguments(index: number): void {
    const { id: callId = "", name = "", arguments: args = "" } = this.toolCalls.get(index) ?? {};
    if (callId === "" || name === "") return;
    const { conversationId } = this;
    this.emit({ kind: "tool-call-arg-delta", conversationId, callId, name, args });
  }

  result(): TurnResult {
    // It may be over before it was clear that it begins with no thoughts.
    if (this.#beginning && !this.#beginning.startsWith(THOUGHTS_START)) this.#say(this.#beginning);
    this.#beginning = null;
    const isCut = !this.isOver || this.finishReason === "length";
    return {
      text: this.text,
      toolCalls: inOrder(this.toolCalls).filter(
        // Cut before its arguments began, a call would run as if it had none.
        ({ name, arguments: args }) => name !== "" && !(isCut && args.trim() === ""),
      ),
      finishReason: this.finishReason,
      inputTokens: this.inputTokens,
      outputTokens: this.outputTokens,
      thinking: this.hasThoughts ? inOrder(this.blocks) : undefined,
    };
  }
}

/** Where the thoughts end with which a text begins; 0 when it doesn't, or their end is yet to come. */
function findThoughtsEnd(text: string): number {
  const end = text.startsWith(THOUGHTS_START) ? text.indexOf(THOUGHTS_END) : -1;
  return end < 0 ? 0 : end + THOUGHTS_END.length;
}

function inOrder<Item>(items: Map<number, Item>): Item[] {
  return Array.from(items)
    .sort(([a], [b]) => a - b)
    .map(([, item]) => item);
}
