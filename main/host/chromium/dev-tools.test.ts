/*
 * Plays the browser's part on a stream, to see which waiting commands a page's crash rejects.
 */
import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import { DevTools } from "./dev-tools";

test("a crashed page owes no answer, or a dialog that it showed would stay open for ever", async () => {
  const events = new PassThrough();
  const devTools = new DevTools(new PassThrough(), events);
  const say = (message: object) => events.write(`${JSON.stringify(message)}\0`);
  const dialog = devTools.send("Runtime.evaluate", {}, "page");
  const version = devTools.send("Browser.getVersion");
  say({ method: "Inspector.targetCrashed", params: {}, sessionId: "page" });
  await expect(dialog).rejects.toThrow("crashed");
  // The dialog took id 1. This command was sent without a session, so the crash of "page" leaves
  // it waiting.
  say({ id: 2, result: "131.0" });
  expect(await version).toBe("131.0");
});
