import { Agent, type Dispatcher, interceptors, request } from "undici";

/** From the start of a request to the end of its body. */
const FETCH_TIMEOUT_MS = 20_000;
const MOST_REDIRECTS = 20;

/** One for all requests of the library. */
const ipv4Agent = new Agent({
  connect: { family: 4, timeout: 10_000 },
  headersTimeout: 15_000,
  bodyTimeout: 60_000,
}).compose(refuseOpenLines, interceptors.redirect({ maxRedirections: MOST_REDIRECTS }));

type PackResponse = Dispatcher.ResponseData;

/**
 * Asks a pack server, and hands back its answer whatever its status. The body comes as it was sent:
 * the platform's own `fetch` would unpack some, and their digest would then be another.
 */
export async function safeFetch(url: string): Promise<PackResponse> {
  try {
    const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS);
    const response = await request(url, { dispatcher: ipv4Agent, signal });
    // Whoever reads the body hears of its failure there. Nobody does when it is left unread, and such
    // a failure would end the program.
    response.body.on("error", () => {});
    return response;
  } catch (error) {
    throw explainFailure(error, url);
  }
}

export function isSuccess({ statusCode }: PackResponse): boolean {
  return statusCode >= 200 && statusCode < 300;
}

/** A redirect could lead from a safe line to one on which anybody can change the answer. */
function refuseOpenLines(dispatch: Dispatcher.Dispatch): Dispatcher.Dispatch {
  return (options, handler) => {
    if (!String(options.origin).startsWith("https:")) {
      throw new Error(`Packs come over "https" only, not from ${options.origin}`);
    }
    return dispatch(options, handler);
  };
}

function explainFailure(error: unknown, url: string): unknown {
  if (!(error instanceof Error) || !URL.canParse(url)) return error;
  const { host } = new URL(url);
  switch (error.name === "TimeoutError" ? error.name : (error as NodeJS.ErrnoException).code) {
    case "TimeoutError":
    case "UND_ERR_CONNECT_TIMEOUT":
      return new Error(`Couldn't reach ${host} (timed out). Check your connection.`);
    case "ENOTFOUND":
    case "EAI_AGAIN":
      return new Error(`Couldn't resolve ${host}. Check your connection.`);
    case "ETIMEDOUT":
    case "ECONNREFUSED":
    case "ECONNRESET":
      return new Error(`Network error reaching ${host}. Try again in a moment.`);
    default:
      return error;
  }
}
