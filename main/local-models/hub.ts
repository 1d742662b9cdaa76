import { MODEL_HUB } from "../../shared/local-models";

/**
 * Asks the model hub, or the mirror that `HF_ENDPOINT` names instead. Who can't be reached is named
 * in the failure.
 */
export async function askHub(url: string, signal?: AbortSignal): Promise<Response> {
  const address = new URL(atMirror(url));
  try {
    return await fetch(address, { signal });
  } catch (error) {
    throw connectionFailure(error, address);
  }
}

/** The pieces of an answer as they arrive. */
export async function* readBody(response: Response): AsyncGenerator<Uint8Array> {
  try {
    for await (const piece of response.body ?? []) yield piece;
  } catch (cause) {
    const { host } = new URL(response.url);
    throw new Error(`The connection to ${host} broke off. Please try again.`, { cause });
  }
}

function atMirror(url: string): string {
  const mirror = process.env.HF_ENDPOINT?.replace(/\/+$/, "");
  return mirror && url.startsWith(`${MODEL_HUB}/`) ? mirror + url.slice(MODEL_HUB.length) : url;
}

/** The platform says "fetch failed" and keeps what happened in the cause. */
function connectionFailure(error: unknown, { host }: URL): unknown {
  const cause = error instanceof TypeError ? error.cause : null;
  if (!(cause instanceof Error)) return error;
  // After a redirect it is another host that didn't answer.
  const { code = cause.message, hostname = host } = cause as { code?: string; hostname?: string };
  return new Error(`${hostname} can't be reached (${code}). Is this machine online?`, { cause });
}
