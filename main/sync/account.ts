import { clearRefreshToken, getRefreshToken, setRefreshToken } from "./refresh-token";
import { ApiError, readJson } from "./service-error";

/** The account that is signed in. Its tokens go to its own service only. */
export interface SyncCredentials {
  /** Every endpoint's path is put behind it, so it has no "/" at its end. */
  apiBaseUrl: string;
  /** Of the socket that brings note events. */
  syncServerUrl: string | null;
  /** Empty until the first renewal, when the service could not be reached at the start. */
  accessToken: string;
  refreshToken: string;
  /** Left out when the service didn't tell it. */
  email?: string;
}

/** The service has rejected the refresh token, so nothing goes on until the person signs in. */
export class SignInNeededError extends Error {
  constructor() {
    super("The sync service wants you to sign in again.");
  }
}

interface TokenReply {
  accessToken: string;
  refreshToken?: string;
  email?: string;
}

/** A refresh token is worthless only if the service says so itself: it may also be down. */
const REJECTING_STATUSES = [400, 401, 403];

let cachedCreds: SyncCredentials | null = null;
/** Counts sign-ins and sign-outs: a renewal that was overtaken by one changes nothing. */
let sessionCount = 0;
/** Under way, by API base. Two at once would each use up the other's token. */
const renewals = new Map<string, Promise<SyncCredentials | null>>();
/** Requests without an answer yet, with the time at which each began. */
const unanswered = new Map<AbortController, number>();
const OLD_REQUEST_MS = 10_000;
/** Told once, as a service may be down for days. */
let hasToldFailure = false;

export function getCachedCreds(): SyncCredentials | null {
  return cachedCreds;
}

/** The account for one more request to this service, and to no other. */
export function askAccount(apiBaseUrl: string | null): SyncCredentials {
  if (!cachedCreds || cachedCreds.apiBaseUrl !== apiBaseUrl) throw new Error("Not signed in");
  return cachedCreds;
}

export function setCachedCreds(creds: SyncCredentials | null): void {
  cachedCreds = creds;
}

/** "wss://sync.example/v1/events" for "https://sync.example/v1". */
export function socketAddressOf(apiBaseUrl: string): string {
  return `${apiBaseUrl.replace(/^http/i, "ws")}/events`;
}

export async function signIn(
  apiBaseUrl: string,
  syncServerUrl: string | null,
  email: string,
  password: string,
): Promise<SyncCredentials> {
  const reply = await postJson(`${apiBaseUrl}/auth/sign-in`, { email, password });
  if (!reply.ok) {
    throw new ApiError(`sign-in failed (${reply.status})`, reply.status, await reply.text());
  }
  const tokens = await readTokens(reply);
  const { accessToken, refreshToken = "" } = tokens;
  sessionCount++;
  await setRefreshToken(refreshToken, apiBaseUrl);
  cachedCreds = {
    apiBaseUrl,
    syncServerUrl,
    accessToken,
    refreshToken,
    email: tokens.email ?? email,
  };
  return cachedCreds;
}

/** Forgets the account. Engines go on without it, and send nothing. */
export async function signOut(): Promise<void> {
  sessionCount++;
  await clearRefreshToken();
  cachedCreds = null;
}

/** Gets a new access token for the stored refresh token, if that belongs to this service. */
export function restoreSession(
  apiBaseUrl: string,
  syncServerUrl: string | null,
): Promise<SyncCredentials | null> {
  const running = renewals.get(apiBaseUrl);
  if (running) return running;
  const renewal = renew(apiBaseUrl, syncServerUrl).finally(() => renewals.delete(apiBaseUrl));
  renewals.set(apiBaseUrl, renewal);
  return renewal;
}

/**
 * The account as far as it is known without its service, which can't be reached now. The first request
 * that gets through renews its access token.
 */
export async function recallAccount(
  apiBaseUrl: string,
  syncServerUrl: string | null,
): Promise<SyncCredentials | null> {
  const stored = await getRefreshToken();
  if (stored?.apiBaseUrl !== apiBaseUrl) return null;
  return { apiBaseUrl, syncServerUrl, accessToken: "", refreshToken: stored.token };
}

async function renew(
  apiBaseUrl: string,
  syncServerUrl: string | null,
): Promise<SyncCredentials | null> {
  const session = sessionCount;
  const stored = await getRefreshToken();
  if (stored?.apiBaseUrl !== apiBaseUrl) return null;
  try {
    const reply = await postJson(`${apiBaseUrl}/auth/refresh`, { refreshToken: stored.token });
    if (session !== sessionCount) return null;
    if (REJECTING_STATUSES.includes(reply.status)) {
      console.warn("[sync] refresh token rejected, clearing");
      await clearRefreshToken();
      return null;
    }
    if (!reply.ok) throw new ApiError("refresh failed", reply.status, await reply.text());

    const { accessToken, refreshToken = stored.token, email } = await readTokens(reply);
    if (session !== sessionCount) return null;
    if (refreshToken !== stored.token) await setRefreshToken(refreshToken, apiBaseUrl);
    cachedCreds = { apiBaseUrl, syncServerUrl, accessToken, refreshToken, email };
    hasToldFailure = false;
    return cachedCreds;
  } catch (error) {
    if (!hasToldFailure) console.warn("[sync] restoreSession failed", error);
    hasToldFailure = true;
    return null;
  }
}

/** Sends a request in the account's name. If its access token has run out, that is renewed first. */
export async function authedFetch(
  creds: SyncCredentials,
  path: string,
  {
    method,
    headers,
    body,
  }: { method?: string; headers?: Record<string, string>; body?: string } = {},
): Promise<Response> {
  const send = async ({ accessToken }: SyncCredentials) => {
    const allHeaders = new Headers(headers);
    allHeaders.set("authorization", `Bearer ${accessToken}`);
    if (body !== undefined && !allHeaders.has("content-type")) {
      allHeaders.set("content-type", "application/json");
    }
    const abort = new AbortController();
    unanswered.set(abort, Date.now());
    try {
      const { signal } = abort;
      return await fetch(creds.apiBaseUrl + path, { method, headers: allHeaders, body, signal });
    } finally {
      unanswered.delete(abort);
    }
  };
  const reply = await send(creds);
  if (reply.status !== 401) return reply;
  const renewed = await renewCredentials(creds);
  if (!renewed) return reply;
  await reply.text(); // or its connection stays taken
  return send(renewed);
}

/** After a break of the network, as when the machine has slept, older requests wait for nothing. */
export function giveUpOldRequests(leastAgeMs = OLD_REQUEST_MS): void {
  for (const [abort, begunAt] of unanswered) {
    if (Date.now() - begunAt < leastAgeMs) continue;
    abort.abort(new Error("The sync service has not answered."));
  }
}

/** Credentials with another access token than these, which the service no longer takes. */
export async function renewCredentials(creds: SyncCredentials): Promise<SyncCredentials | null> {
  const { apiBaseUrl, syncServerUrl, accessToken } = creds;
  const isRenewed =
    cachedCreds?.apiBaseUrl === apiBaseUrl && cachedCreds.accessToken !== accessToken;
  return isRenewed ? cachedCreds : restoreSession(apiBaseUrl, syncServerUrl);
}

function postJson(url: string, body: unknown): Promise<Response> {
  return fetch(url, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(body),
  });
}

async function readTokens(reply: Response): Promise<TokenReply> {
  const tokens = (await readJson(reply)) as TokenReply | undefined;
  if (typeof tokens?.accessToken !== "string") {
    throw new ApiError("The sync service gave no access token", reply.status, "");
  }
  return tokens;
}
