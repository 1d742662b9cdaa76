import { OWN_WINDOW_ITEM } from "../../../shared/browser-keys";
import { KEY_ITEM } from "../../../shared/wire";
import type { Draw } from "../drawing";
import type { DesktopWindow, WindowOptions } from "../types";
import { startBrowser } from "./browser-process";
import { type DevTools, isPage } from "./dev-tools";
import { createDraw } from "./draw";
import { moveLocalStorage } from "./local-storage";
import { guardPage, type Page } from "./page-guard";
import { logPage } from "./page-log";
import { createPerform } from "./window-actions";

export interface ChromiumWindow extends DesktopWindow {
  draw: Draw;
  getBrowserVersion(): Promise<string>;
  /** Copies a text through the page: on every system this reaches the clipboard. */
  copyText(text: string): Promise<void>;
}

/** Opens the program's page in a browser of its own, which ends with the window. */
export async function openChromiumWindow(
  options: WindowOptions,
  userDataFolder: string,
): Promise<ChromiumWindow> {
  const browser = await startBrowser(options, userDataFolder);
  const { devTools } = browser;
  const page = await attachToPage(devTools);
  const { sessionId } = page;
  guardPage(devTools, page, options);
  if (process.env.QUILLMARSH_DEV) logPage(devTools, sessionId, options.address);

  const pageGone = new Promise<void>((resolve) => {
    devTools.listen(({ method, params }) => {
      if (method === "Target.detachedFromTarget" && params.sessionId === sessionId) resolve();
    });
  });
  devTools.tell(
    "Page.addScriptToEvaluateOnNewDocument",
    { source: keyScript(options), runImmediately: true },
    sessionId,
  );
  // This refuses every other permission, and nobody is asked.
  devTools.tell("Browser.grantPermissions", {
    permissions: ["audioCapture", "videoCapture"],
    origin: new URL(options.address).origin,
  });
  if (options.earlier) {
    await moveLocalStorage(devTools, sessionId, options.earlier, options.address).catch((error) =>
      console.error("[window] the local storage could not be moved", error),
    );
  }

  return {
    draw: createDraw(devTools, page),
    async getBrowserVersion() {
      const { product } = await devTools.send<{ product: string }>("Browser.getVersion");
      return product.replace(/^.*\//, ""); // as in "Chrome/131.0.6778.85"
    },
    // On macOS, and without a display, the browser outlives its window.
    closed: Promise.race([browser.ended, pageGone]),
    focus: () => devTools.send("Page.bringToFront", {}, sessionId),
    perform: createPerform(devTools, page),
    close: () => browser.end(),
    async copyText(text) {
      const expression = copyScript(text);
      const { result } = await devTools.send<{ result: { value?: unknown } }>(
        "Runtime.evaluate",
        { expression, userGesture: true },
        sessionId,
      );
      if (result.value !== true) throw new Error("The text could not be copied");
    },
  };
}

/** Finds the page of the window. What opens later waits until the host has decided about it. */
function attachToPage(devTools: DevTools): Promise<Page> {
  return new Promise((resolve, reject) => {
    let isFound = false;
    devTools.listen((event) => {
      if (event.method !== "Target.attachedToTarget") return;
      const { sessionId, targetInfo } = event.params;
      if (!isPage(targetInfo)) {
        devTools.tell("Runtime.runIfWaitingForDebugger", {}, sessionId);
      } else if (!isFound) {
        isFound = true;
        resolve({ sessionId, targetId: targetInfo.targetId });
      }
    });
    devTools
      .send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      })
      .catch(reject);
  });
}

/** Runs in the page before its own scripts, after each reload too. */
function keyScript({ address, key }: WindowOptions): string {
  return `if (location.origin === ${JSON.stringify(new URL(address).origin)} && window === top) {
    sessionStorage.setItem("${KEY_ITEM}", ${JSON.stringify(key)});
    sessionStorage.setItem("${OWN_WINDOW_ITEM}", "${process.env.QUILLMARSH_DEV ? "development" : "yes"}");
    dispatchEvent(new Event("quillmarsh:key"));
  }`;
}

/** Focus and selection stay as they are. */
function copyScript(text: string): string {
  return `(() => {
    const giveText = (event) => {
      event.clipboardData.setData("text/plain", ${JSON.stringify(text)});
      event.preventDefault();
      event.stopImmediatePropagation(); // an editor would put its selection there instead
    };
    addEventListener("copy", giveText, true);
    try {
      return document.execCommand("copy");
    } finally {
      removeEventListener("copy", giveText, true);
    }
  })()`;
}
