/*
 * Turns a session's console calls, crashes and failed document loads into lines on the host's own
 * console.
 */
import type { ConsoleCall, DevTools } from "./dev-tools";

/** Copies what the page says, and its accidents, into the back end's log. */
export function logPage(devTools: DevTools, sessionId: string, address: string): void {
  devTools.listen((event) => {
    if (event.sessionId !== sessionId) return;
    if (event.method === "Runtime.consoleAPICalled") console.log(consoleLine(event.params));
    if (event.method === "Inspector.targetCrashed") console.error("[renderer] the page crashed");
    if (event.method === "Network.loadingFailed" && event.params.type === "Document") {
      console.error(`[renderer] ${event.params.errorText}: could not load ${address}`);
    }
  });
  // Without this no Network.loadingFailed event arrives. Console calls depend on the
  // Runtime.enable that guardPage sends for the same session.
  devTools.tell("Network.enable", {}, sessionId);
}

/** As "[renderer <TAG>] <source>:<line> <message>". */
function consoleLine({ type, args, stackTrace }: ConsoleCall): string {
  const tag = type === "error" ? "ERROR" : type === "warning" ? "WARN" : "LOG";
  const { url = "", lineNumber = 0 } = stackTrace?.callFrames[0] ?? {};
  // Strings arrive with a value only, objects with a description.
  const message = args.map(({ value, description }) => description ?? String(value)).join(" ");
  // The protocol counts lines from 0, so 11 is printed as 12; a call without a stack trace gives
  // ":1".
  return `[renderer ${tag}] ${url}:${lineNumber + 1} ${message}`;
}
