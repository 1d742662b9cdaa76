/*
 * Drives the registered AI requests through `answerRequest` and watches what `broadcast` is given.
 * A provider that stays silent until its signal aborts stands in for a model, so a run lasts until
 * something stops it. Registration happens once for all tests, while the recorded broadcasts are
 * cleared before each one, because the tests count them.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { allHandlersReady, answerRequest } from "../frame/ipc";
import { broadcast, type ConnectedPage, reportAllWindowsClosed } from "../frame/windows";
import { registerAiHandlers } from "./handlers";
import { abortFailure, providerRegistry } from "./turn";

// With `spy` the module keeps its own behaviour and only its calls are recorded, so
// `reportAllWindowsClosed` still reaches the listener that `registerAiHandlers` leaves.
vi.mock("../frame/windows", { spy: true });

beforeAll(async () => {
  const folder = await makeTemporaryFolder("file");
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  registerAiHandlers();
  allHandlersReady();
  providerRegistry.register({
    id: "silent",
    authType: "none",
    runTurn: (_input, { signal }) =>
      new Promise((_resolve, reject) => {
        signal.addEventListener("abort", () => reject(abortFailure()));
      }),
  });
});

beforeEach(() => {
  vi.mocked(broadcast).mockClear();
});

const send = (name: string, ...args: unknown[]) => answerRequest({} as ConnectedPage, name, args);

test.each([
  ["Stop", () => send("ai:cancel-chat", "one")],
  ["the end of the last window", reportAllWindowsClosed],
])("a question is taken at once, and its run ends with %s", async (_name, end) => {
  const request = { conversationId: "one", provider: "silent", messages: [] };
  expect(await send("ai:chat", request)).toBeUndefined();
  // The request was answered while the run was still going, so the test waits for two broadcasts
  // before it ends that run.
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledTimes(2));
  await end();
  const done = { kind: "done", conversationId: "one", stopReason: "cancelled" };
  await vi.waitFor(() => expect(broadcast).toHaveBeenLastCalledWith("ai:event", done));
});

test("Stop is answered also when the run has ended unheard", async () => {
  // No run was started under this id, yet a `done` event goes out, and it has been sent by the
  // time the request is answered.
  await send("ai:cancel-chat", "gone");
  const done = { kind: "done", conversationId: "gone", stopReason: "cancelled" };
  expect(broadcast).toHaveBeenCalledWith("ai:event", done);
});

test("a missing question is no failure for who asks", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // The handler passes `undefined` to `startChat`, whose rejection goes to the log and not to the
  // caller.
  expect(await send("ai:chat")).toBeUndefined();
  await vi.waitFor(() => expect(log).toHaveBeenCalledOnce());
  expect(broadcast).not.toHaveBeenCalled();
});
