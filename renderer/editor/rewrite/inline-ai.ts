import type { AiChatEvent, ChatRequest } from "../../../shared/ai/chat";
import { countReplyTokens, MAX_REPLY_TOKENS } from "../../../shared/ai/reply-limits";
import type { Api } from "../../../shared/bridge-contract";
import { errorText } from "../../ui/error-text";

/** What the assistant can be asked to do with selected words. "custom" follows the person's own words. */
export type InlineAiPreset = "improve" | "elaborate" | "shorten" | "custom";

export interface InlineAiRequest {
  preset: InlineAiPreset;
  /** For "custom". */
  customPrompt: string;
  selection: string;
  provider: string;
  model: string | undefined;
  /** Hears each new piece of the reply. It may be empty. */
  onDelta: (text: string) => void;
  onDone: (stopReason: StopReason) => void;
  onError: (message: string) => void;
}

export type StopReason = Extract<AiChatEvent, { kind: "done" }>["stopReason"];

export interface InlineAiHandle {
  cancel(): void;
}

const SYSTEM_PROMPT = [
  "You are a writing assistant that rewrites the user's text on demand.",
  "",
  "Strict rules:",
  "1. Output only the rewritten text, without any preamble.",
  "2. Do not wrap it in quotation marks, code fences or other markers.",
  "3. Do not add headings, titles or commentary.",
  "4. Follow the instruction exactly, even where that changes the Markdown formatting (bullet points into a paragraph, a paragraph into bullet points).",
  "5. Keep [[wiki links]] and Bible references, unless the instruction says to remove them.",
].join("\n");

const INSTRUCTIONS = {
  improve:
    "Rewrite the text to be clearer, tighter, and more engaging while keeping the same meaning and voice.",
  elaborate:
    "Expand the text with one or two more sentences that develop the same idea further. Output the ORIGINAL text PLUS the new sentences, as one continuous passage.",
  shorten: "Rewrite the text to be shorter and more direct while keeping every important idea.",
};

/** Asks the assistant to rewrite a text. One of `onDone` and `onError` ends it. */
export function runInlineAi(
  request: InlineAiRequest,
  ai: Pick<Api["ai"], "chat" | "cancelChat" | "onEvent">,
): InlineAiHandle {
  const { onDelta, onDone, onError } = request;
  const conversationId = newConversationId();
  const unwrap = unwrapPieces();
  let hasEnded = false;
  const end = () => {
    hasEnded = true;
    stopListening();
  };

  const stopListening = ai.onEvent((event) => {
    if (hasEnded || event.conversationId !== conversationId) return;
    if (event.kind === "text-delta") {
      onDelta(unwrap(event.text));
    } else if (event.kind === "done") {
      end();
      onDone(event.stopReason);
    } else if (event.kind === "error") {
      end();
      onError(event.message);
    }
  });
  ai.chat(buildRequest(conversationId, request)).catch((error) => {
    if (hasEnded) return;
    end();
    onError(errorText(error));
  });
  return {
    cancel() {
      if (!hasEnded) void ai.cancelChat(conversationId).catch(() => {}); // then it goes on to its end
    },
  };
}

function buildRequest(conversationId: string, request: InlineAiRequest): ChatRequest {
  const { provider, model, selection } = request;
  return {
    conversationId,
    provider,
    model,
    messages: [
      { role: "system", content: SYSTEM_PROMPT },
      { role: "user", content: buildUserMessage(buildInstruction(request), selection) },
    ],
    enableTools: false,
    temperature: 0.2,
    maxTokens: countRewriteTokens(selection, model),
  };
}

function buildInstruction({
  preset,
  customPrompt,
}: Pick<InlineAiRequest, "preset" | "customPrompt">): string {
  return preset === "custom" ? customPrompt.trim() : INSTRUCTIONS[preset];
}

function buildUserMessage(instruction: string, selection: string): string {
  return [`Instruction: ${instruction}`, "", "Text:", selection, "", "Rewritten text:"].join("\n");
}

/** Each is new, also within a millisecond. */
export function newConversationId(): string {
  return `inline-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`;
}

/** A token is about four letters of English, and two bytes at the least in other scripts. */
function countRewriteTokens(selection: string, model: string | undefined): number {
  const generous = Math.ceil(new TextEncoder().encode(selection).length / 2);
  return Math.min(Math.max(countReplyTokens(model), generous), MAX_REPLY_TOKENS);
}

/**
 * Takes off what stands around a reply that arrives in pieces. What was passed on can't be taken back: a
 * quotation mark at the beginning stays then, and only the one at the end is left out.
 */
function unwrapPieces(): (piece: string) => string {
  let reply = "";
  /** How much of it was passed on or taken off. */
  let end = 0;
  let hasFence = false;
  return (piece) => {
    reply += piece;
    const text = stripWrapping(reply);
    const fenceLength = FENCE_START_RE.exec(reply)?.[0].length;
    const from = text === reply ? 0 : reply.indexOf(text, fenceLength);
    if (end === 0) hasFence = from === 0 && reply.startsWith("`");
    const start = Math.max(from, end);
    // Without its end, a fence would make code of all that follows in the note.
    end = Math.max(start, hasFence ? reply.length : from + text.length);
    return reply.slice(start, end);
  };
}

const FENCE_START_RE = /^```\w*\n/;
const FENCE_END_RE = /\n```\s*$/;

/** Takes off a code fence or quotation marks that stand around a whole reply. */
export function stripWrapping(reply: string): string {
  const start = FENCE_START_RE.exec(reply)?.[0].length;
  const end = FENCE_END_RE.exec(reply)?.index;
  const isFenced = start !== undefined && end !== undefined && end >= start - 1;
  const text = isFenced ? reply.slice(start, Math.max(start, end)) : reply;

  const mark = text.charAt(0);
  const inner = text.slice(1, -1);
  const isQuoted = text.length >= 2 && /^["'“‘]/.test(mark) && text.endsWith(mark);
  return isQuoted && !inner.includes(mark) ? inner : text;
}
