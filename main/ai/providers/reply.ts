import type { ThinkingBlock, ToolCall, TurnContext, TurnResult } from "../turn";

/** A model's reply as it grows. The windows hear of each piece. */
export class Reply {
  text = "";
  /** By their place in the stream. */
  readonly toolCalls = new Map<number, ToolCall>();
  readonly thinking = new Map<number, ThinkingBlock>();
  finishReason: TurnResult["finishReason"] = null;
  /** Whether the provider has said that the reply is over, for whatever reason. */
  isOver = false;
  inputTokens: number | undefined;
  outputTokens: number | undefined;

  constructor(
    readonly conversationId: string,
    readonly emit: TurnContext["emit"],
  ) {}

  addText(text: unknown): void {
    if (typeof text !== "string" || text === "") return;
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
    const isCut = !this.isOver || this.finishReason === "length";
    const result: TurnResult = {
      text: this.text,
      toolCalls: inOrder(this.toolCalls).filter(
        // Cut before its arguments began, a call would run as if it had none.
        ({ name, arguments: args }) => name !== "" && !(isCut && args.trim() === ""),
      ),
      finishReason: this.finishReason,
    };
    if (this.inputTokens !== undefined) result.inputTokens = this.inputTokens;
    if (this.outputTokens !== undefined) result.outputTokens = this.outputTokens;
    if (this.thinking.size > 0) result.thinking = inOrder(this.thinking);
    return result;
  }
}

function inOrder<Item>(items: Map<number, Item>): Item[] {
  return Array.from(items)
    .sort(([a], [b]) => a - b)
    .map(([, item]) => item);
}
