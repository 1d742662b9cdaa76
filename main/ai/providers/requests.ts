import type { Agent } from "undici";
import { abortFailure } from "../turn";

/** A provider's answer that is no success. */
export class FailedResponse extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** Whether it came from the model server on this machine. */
    readonly isLocal = false,
    /** Its body, of which the message may tell less. */
    readonly said = "",
  ) {
    super(message);
  }
}

interface ProviderRequest {
  method?: "POST";
  headers: Record<string, string>;
  body?: string;
  signal?: AbortSignal;
}

/**
 * Asks a provider. A failure of the network names the host and what happened; those that may pass
 * keep the words "fetch failed", by which they are told from others.
 */
export async function askProvider(
  url: string,
  request: ProviderRequest,
  isLocal = false,
): Promise<Response> {
  const host = hostOf(url);
  try {
    const send = isLocal ? fetchWithPatience : fetch;
    // Followed, a redirect would take the key and the conversation to any other host.
    return await send(url, { ...request, redirect: "manual" });
  } catch (error) {
    throw request.signal?.aborted ? abortFailure() : networkFailure(host, error);
  }
}

function hostOf(url: string): string {
  const address = URL.canParse(url) ? new URL(url) : null;
  const isWebAddress = /^https?:$/.test(address?.protocol ?? "");
  if (address && isWebAddress && address.username + address.password === "") return address.host;
  // It may hold a password, so it is not repeated here.
  throw new Error("The endpoint URL is no web address. Correct it in Settings → AI.");
}

/** What a failed response says; empty when it can't be read, or is the web page of a server in between. */
export async function readFailure(response: Response, key?: string): Promise<string> {
  const body = await response.text().catch(() => "");
  return /^\s*</.test(body) ? "" : withoutKey(body, key);
}

/** Some providers repeat the key in what they say about it. */
export function withoutKey(text: string, key?: string): string {
  return key ? text.replaceAll(key, "…") : text;
}

let patientAgent: Agent | undefined;

/** Node's own `fetch` gives up after five minutes, and a model here may take longer to begin. */
async function fetchWithPatience(url: string, request: RequestInit): Promise<Response> {
  const { Agent, fetch } = await import("undici");
  patientAgent ??= new Agent({ headersTimeout: 0, bodyTimeout: 0 });
  // Both are the same class by the standard, but the types of two versions of it.
  const options = { ...request, dispatcher: patientAgent } as Parameters<typeof fetch>[1];
  return (await fetch(url, options)) as unknown as Response;
}

function networkFailure(host: string, error: unknown): Error {
  const cause = (error as Error).cause as NodeJS.ErrnoException | undefined;
  // It has the question already and may ask money for it, so this one is not sent again.
  if (cause?.code === "UND_ERR_HEADERS_TIMEOUT") {
    return new Error(`${host} has not answered for five minutes. Try again later.`, { cause });
  }
  const reason = cause?.message || cause?.code || (error as Error).message;
  const advice =
    cause?.code === "ECONNREFUSED" || cause?.code === "UND_ERR_SOCKET"
      ? "Check that the server is running and try again."
      : "Check your internet connection and try again.";
  return new Error(`${host} can't be reached (fetch failed: ${reason}). ${advice}`, { cause });
}
