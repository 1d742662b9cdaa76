import { abortFailure } from "../turn";

const KEPT_CHARS = 4000;

interface SseEnd {
  /** Whether a payload said "[DONE]". That ends nothing, as token counts may follow it. */
  isDone: boolean;
  /** How the lines begin that are no payloads. */
  otherText: string;
}

/** Reads a streamed reply to its end and hands over the payload of each data line. */
export async function readSse(
  body: ReadableStream<Uint8Array>,
  signal: AbortSignal,
  onPayload: (payload: string) => void,
): Promise<SseEnd> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = "";
  const end: SseEnd = { isDone: false, otherText: "" };
  try {
    while (!signal.aborted) {
      const { done, value } = await reader.read();
      if (done) return { ...end, otherText: (end.otherText + rest).slice(0, KEPT_CHARS) };
      const lines = (rest + decoder.decode(value, { stream: true })).split("\n");
      rest = lines.pop() ?? "";
      for (const line of lines) {
        const payload = payloadOf(line);
        if (payload === "[DONE]") end.isDone = true;
        else if (payload !== "") onPayload(payload);
        else if (end.otherText.length < KEPT_CHARS) end.otherText += `${line}\n`;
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
