/*
 * Gives the service client, and the remote notes built on it, valid JSON of the wrong shape
 * through a replaced fetch, and expects an error instead of an empty result.
 */
import { afterEach, expect, test, vi } from "vitest";
import { openRemoteNotes } from "./remote-notes";
import { createStudy, listStudies } from "./service-client";

const account = {
  apiBaseUrl: "http://service",
  syncServerUrl: null,
  accessToken: "a",
  refreshToken: "r",
};
const notes = openRemoteNotes({ studyId: "s", deviceId: "d", getCredentials: () => account });

afterEach(() => vi.restoreAllMocks());

test.each([
  ["studies", { studies: [null] }, () => listStudies(account), "listStudies failed"],
  ["a new study", null, () => createStudy(account, "Ruth"), "createStudy failed"],
  ["notes", null, notes.list, "listNotes failed"],
  ["notes, of which one is none", { notes: [null] }, notes.list, "listNotes failed"],
  ["a note", null, () => notes.get("Ruth.md"), "something else than this note"],
])(
  "says what is wrong when a service asked for %s answers %j",
  async (_asked, answer, ask, message) => {
    // The status is 200, so only the checks of shape can fail. One Response, readable once, is
    // enough: each case ends at its first answer.
    vi.spyOn(globalThis, "fetch").mockResolvedValue(Response.json(answer));
    await expect(ask()).rejects.toThrow(message);
  },
);
