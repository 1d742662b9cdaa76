import { abortFailure } from "../turn";

/**
 * Reads a streamed reply to its end and hands over the payload of each data line. Resolves whether one
 * said "[DONE]"; that ends nothing, as token counts may follow it.
 */
export async function readSse(
  body: ReadableStream<Uint8Array>,
  signal: AbortSignal,
  onPayload: (payload: string) => void,
): Promise<boolean> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = "";
  let isDone = false;
  try {
    while (!signal.aborted) {
      const { done, value } = await reader.read();
      if (done) return isDone;
      const lines = (rest + decoder.decode(value, { stream: true })).split("\n");
      rest = lines.pop() ?? "";
      for (const line of lines) {
        const payload = payloadOf(line);
        if (payload === "[DONE]") isDone = true;
        else if (payload !== "") onPayload(payload);
      }
    }
    throw abortFailure();
  } catch (failure) {
    // Closes the connection too. What made the reading end is the failure to report.
    reader.cancel().catch(() => {});
    throw signal.aborted ? abortFailure() : failure;
  }
}

function payloadOf(line: string): string {
  if (line.startsWith("data:")) return line.slice("data:".length).trim();
  // So some versions of the local model server say that a reply has failed.
  if (line.startsWith("error:")) return `{"error":${line.slice("error:".length)}}`;
  return "";
}
