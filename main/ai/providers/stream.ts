import { findFailureText, parseFields } from "./fields";
import type { Reply } from "./reply";
import { askProvider, FailedResponse, readFailure, withoutKey } from "./requests";
import { withRetry } from "./retry";
import { readSse } from "./sse";

interface StreamRequest {
  url: string;
  headers: Record<string, string>;
  body: unknown;
  /** To be taken out of whatever the provider says about a failure. */
  key?: string;
  /** Whether it goes to the model server on this machine. */
  isLocal?: boolean;
  describeFailure: (status: number, body: string) => string;
}

/**
 * Asks for a streamed reply and has each piece of it taken in. Only the question is repeated when it
 * fails, never a reply that has begun.
 */
export async function streamReply(
  request: StreamRequest,
  signal: AbortSignal,
  reply: Reply,
  takePiece: (reply: Reply, piece: Record<string, unknown>) => void,
): Promise<void> {
  const body = await withRetry(() => ask(request, signal), { signal });
  const { host } = new URL(request.url);
  let hasBegun = false;
  let end = { isDone: false, otherText: "" };
  try {
    end = await readSse(body, signal, (payload) => {
      const piece = parseFields(payload);
      if (!piece) return;
      if (piece.error || piece.type === "error") {
        throw new Error(withoutKey(describeError(piece), request.key));
      }
      hasBegun = true;
      takePiece(reply, piece);
    });
  } catch (failure) {
    if (!(failure instanceof TypeError && failure.message === "terminated")) throw failure;
    const reason = (failure.cause as Error | undefined)?.message ?? failure.message;
    throw new Error(`${host} broke off its reply (${reason}). Try again.`, { cause: failure });
  }
  if (!hasBegun) throw new Error(withoutKey(describeOther(end.otherText, host), request.key));
  // A server in between ends a reply politely when the one behind it has died.
  if (!end.isDone && !reply.isOver) throw new Error(`${host} broke off its reply. Try again.`);
}

async function ask(request: StreamRequest, signal: AbortSignal): Promise<ReadableStream> {
  const { url, key, isLocal } = request;
  const headers = { "content-type": "application/json", ...request.headers };
  const body = JSON.stringify(request.body);
  const response = await askProvider(url, { method: "POST", headers, body, signal }, isLocal);
  if (response.ok && response.body) return response.body;
  const said = await readFailure(response, key);
  const message = request.describeFailure(response.status, said);
  throw new FailedResponse(withoutKey(message, key), response.status, isLocal, said);
}

function describeError(answer: Record<string, unknown>): string {
  const said = findFailureText(answer);
  return said === ""
    ? "The provider reported an error and broke off its reply. Try again."
    : `The provider reported an error: ${said}`;
}

/** Says why an answer without events is none. */
function describeOther(text: string, host: string): string {
  const answer = parseFields(text);
  if (answer?.error) return describeError(answer); // some report their errors with status 200
  if (/^\s*[{[]/.test(text)) {
    return `${host} doesn't send its replies piece by piece, which the assistant needs.`;
  }
  // A web page, for instance, where the address is another than that of the provider's interface.
  return `${host} sent no reply. Check the endpoint URL in Settings → AI.`;
}
