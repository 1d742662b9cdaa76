/*
 * Runs the account code against a local sync service and a keychain in memory. Each test starts
 * signed in, so a refresh token is stored and the credentials are cached; the tests then break the
 * service, the network or the session, and look at what is left of both. The account module keeps
 * its state between tests, which is why it is cleared after each.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { passwords } from "../../test/harness/memory-keychain";
import { type StandInService, startSyncServer } from "../../test/harness/sync-server";
import {
  getCachedCreds,
  restoreSession,
  type SyncCredentials,
  setCachedCreds,
  signIn,
  signOut,
} from "./account";
import { createStudy, listStudies } from "./service-client";

vi.mock("@napi-rs/keyring", () => import("../../test/harness/memory-keychain"));

const TOKEN = "QuillmarshSync refresh-token";

let service: StandInService;
let account: SyncCredentials;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  service = await startSyncServer();
  account = await signIn(service.address, null, "ruth@example.org", "lamb");
});

afterEach(() => {
  passwords.clear();
  setCachedCreds(null);
  vi.restoreAllMocks();
});

const countRenewals = () => service.requests.filter((name) => name.endsWith("/refresh")).length;

test("a wrong password changes nothing", async () => {
  const wrong = signIn(service.address, null, "naomi@example.org", "wolf");
  await expect(wrong).rejects.toMatchObject({ message: "sign-in failed (401)", status: 401 });
  // The same object, as `signIn` throws on a refused reply before it touches the session.
  expect(getCachedCreds()).toBe(account);
});

// The old token makes `renewCredentials` either join the renewal under way or, once that is done,
// find another token in the cache. The fourth request takes the second way, so the count stays at
// 1.
test("requests at once share one renewal, and later ones its token", async () => {
  await createStudy(account, "Ruth");
  service.expireTokens();
  const lists = await Promise.all([1, 2, 3].map(() => listStudies(account)));
  lists.push(await listStudies(account)); // with the old token again
  expect(lists.map(([study]) => study?.name)).toEqual(["Ruth", "Ruth", "Ruth", "Ruth"]);
  expect(countRenewals()).toBe(1);
  expect(passwords.get(TOKEN)).toBe(getCachedCreds()?.refreshToken);
});

// Of these only 403 is among the `REJECTING_STATUSES`. Status 0 stands for no reply at all, where
// `fetch` itself fails.
test.each([
  ["a service that is down", 503, true],
  ["a network that is", 0, true],
  ["a refusal", 403, false],
])("%s keeps the refresh token: %s", async (_case, status, isKept) => {
  if (status === 0) service.cutNetwork();
  else service.faults.status = status;
  expect(await restoreSession(service.address, null)).toBeNull();
  expect(passwords.has(TOKEN)).toBe(isKept);
});

// The token was stored with the first service's address, and `renew` compares that before it sends
// anything.
test("the refresh token goes to its own service only", async () => {
  const other = await startSyncServer();
  expect(await restoreSession(other.address, null)).toBeNull();
  expect(other.requests).toEqual([]);
});

test("after a sign-out nothing brings the account back", async () => {
  service.faults.delayMs = 50;
  // `renew` notes `sessionCount` before its first wait, so the sign-out below raises the count
  // past it and a late reply is dropped.
  const renewal = restoreSession(service.address, null);
  await signOut();
  expect(await renewal).toBeNull();
  expect([getCachedCreds(), passwords.has(TOKEN)]).toEqual([null, false]);
  await expect(listStudies({ ...account, accessToken: "old" })).rejects.toMatchObject({
    message: "listStudies failed",
    status: 401,
  });
});
