/** A request that the sync service has refused, or answered with something unreadable. */
export class ApiError extends Error {
  override name = "ApiError";

  constructor(
    message: string,
    /** Of HTTP. */
    readonly status: number,
    readonly bodyText: string,
  ) {
    super(message);
  }
}

/** What a reply says; nothing when it is empty. */
export async function readJson(reply: Response): Promise<unknown> {
  const text = await reply.text();
  if (text === "") return undefined;
  try {
    return JSON.parse(text);
  } catch {
    // The host alone, or the log would get a line for each note behind a hotel's login page.
    const { host } = new URL(reply.url);
    throw new ApiError(`non-JSON response from ${host}`, reply.status, text);
  }
}
