import type { EarlierAddress } from "../types";
import type { DevTools } from "./dev-tools";

/**
 * Gives the page the local storage that it had at an earlier address. Resolves when the page may
 * load: it then finds the storage before its own scripts run.
 */
export async function moveLocalStorage(
  devTools: DevTools,
  sessionId: string,
  earlier: EarlierAddress,
  address: string,
): Promise<void> {
  const entries = await readLocalStorage(devTools, earlier.origin);
  const { origin } = new URL(address);
  const { identifier } = await devTools.send<{ identifier: string }>(
    "Page.addScriptToEvaluateOnNewDocument",
    {
      source: `if (location.origin === ${JSON.stringify(origin)}) {
        localStorage.clear();
        for (const [key, value] of ${entries}) localStorage.setItem(key, value);
      }`,
    },
    sessionId,
  );
  const stopListening = devTools.listen((event) => {
    if (event.sessionId !== sessionId || event.method !== "Page.loadEventFired") return;
    stopListening();
    // Or a reload would undo whatever has changed since.
    devTools.tell("Page.removeScriptToEvaluateOnNewDocument", { identifier }, sessionId);
    earlier.onStorageMoved();
  });
}

/**
 * All entries as JSON, read by a hidden page at the old address. Another program may answer there by
 * now, so its document comes from here.
 */
async function readLocalStorage(devTools: DevTools, origin: string): Promise<string> {
  const target = { url: "about:blank", hidden: true };
  const { targetId } = await devTools.send<{ targetId: string }>("Target.createTarget", target);
  const { sessionId } = await devTools.send<{ sessionId: string }>("Target.attachToTarget", {
    targetId,
    flatten: true,
  });
  await devTools.send("Fetch.enable", {}, sessionId);
  const stopListening = devTools.listen((event) => {
    if (event.sessionId !== sessionId || event.method !== "Fetch.requestPaused") return;
    devTools.tell(
      "Fetch.fulfillRequest",
      {
        requestId: event.params.requestId,
        responseCode: 200,
        responseHeaders: [{ name: "Content-Type", value: "text/html" }],
      },
      sessionId,
    );
  });
  await devTools.send("Page.navigate", { url: origin }, sessionId);
  const { result } = await devTools.send<{ result: { value: string } }>(
    "Runtime.evaluate",
    { expression: "JSON.stringify(Object.entries(localStorage))" },
    sessionId,
  );
  stopListening();
  await devTools.send("Target.closeTarget", { targetId });
  return result.value;
}
