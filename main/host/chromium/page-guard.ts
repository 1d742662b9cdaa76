import { execFile } from "node:child_process";
import type { WindowOptions } from "../types";
import { findBrowser } from "./browser.mjs";
import { type DevTools, isPage, type PausedRequest } from "./dev-tools";

/** A page of the browser: its own id, and the session in which it is spoken to. */
export interface Page {
  targetId: string;
  sessionId: string;
}

/** The name under which the host's script can call the host. The page's own scripts don't see it. */
const LEAVE = "leave";

/**
 * Keeps the window on the program's page. Links are caught in the page, before anything shows; what
 * scripts try is caught by the browser.
 */
export function guardPage(devTools: DevTools, page: Page, options: WindowOptions): void {
  const { sessionId } = page;
  const tell = (method: string, params?: object) => devTools.tell(method, params, sessionId);
  const leave = (url: string, open = options.onLeave) => {
    // What this program serves is of no use outside of its window.
    if (!URL.canParse(url) || new URL(url).origin !== new URL(options.address).origin) open(url);
  };

  devTools.listen((event) => {
    if (event.method === "Target.attachedToTarget" && isPage(event.params.targetInfo)) {
      const { targetId, url, openerId } = event.params.targetInfo;
      refuseWindow(devTools, event.params.sessionId, targetId);
      const isForPerson = process.platform === "darwin" && openerId === undefined;
      // What the person has chosen in the browser's own menu; what a page opens has no address yet.
      leave(url, isForPerson ? openInPersonsBrowser : options.onLeave);
    }
    if (event.sessionId !== sessionId) return;
    if (event.method === "Page.windowOpen") leave(event.params.url);
    if (event.method === "Runtime.bindingCalled" && event.params.name === LEAVE) {
      leave(event.params.payload);
    }
    if (event.method === "Fetch.requestPaused") {
      const { requestId, request } = event.params;
      const isAllowed = isSubframe(page, event.params) || isSamePage(request.url, options.address);
      if (isAllowed) return tell("Fetch.continueRequest", { requestId });
      tell("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      leave(request.url);
    }
  });

  tell("Page.enable");
  tell("Fetch.enable", { patterns: [{ resourceType: "Document" }] });
  tell("Runtime.enable"); // or bindings are never called
  tell("Runtime.addBinding", { name: LEAVE, executionContextName: LEAVE });
  tell("Page.addScriptToEvaluateOnNewDocument", {
    source: guardScript(options),
    worldName: LEAVE,
    runImmediately: true,
  });
}

/**
 * To macOS this window and the person's own browser are one program: it hands an address that was opened
 * elsewhere to either, and would hand it back here. So the browser is started once more, which brings it to
 * the person's own windows.
 */
function openInPersonsBrowser(url: string): void {
  const app = findBrowser()?.replace(/(\.app)\/.*/, "$1") ?? "";
  execFile("open", ["-n", "-a", app, "--args", url], (error) => {
    if (error) console.error(`[window] ${app} could not open ${url}`, error);
  });
}

/**
 * Closes a window before it asks anyone for anything. No answer is waited for: one that knows nothing
 * of its opener gives none until it has loaded.
 */
function refuseWindow(devTools: DevTools, sessionId: string, targetId: string): void {
  const offline = { offline: true, latency: 0, downloadThroughput: 0, uploadThroughput: 0 };
  devTools.tell("Network.enable", {}, sessionId);
  devTools.tell("Network.emulateNetworkConditions", offline, sessionId);
  // It waits for the host, and its opener waits for it, even when it has closed.
  devTools.tell("Runtime.runIfWaitingForDebugger", {}, sessionId);
  devTools.tell("Target.closeTarget", { targetId });
}

/** A page's main frame goes by the id of the page. */
function isSubframe(page: Page, { frameId }: PausedRequest): boolean {
  return frameId !== page.targetId;
}

function isSamePage(url: string, address: string): boolean {
  const [target, own] = [new URL(url), new URL(address)];
  return target.origin === own.origin && target.pathname === own.pathname;
}

/** Runs in the page, but apart from its scripts, which see none of its names. */
function guardScript({ minWidth, minHeight }: WindowOptions): string {
  return `
    const withoutHash = (address) => address.split("#")[0];
    function followLink(event) {
      const link = event.composedPath().find((node) => node.localName === "a" && node.href);
      if (!link || event.defaultPrevented || event.button > 1) return;
      const address = link.href.baseVal ?? link.href; // the former in a drawing
      const isHere = withoutHash(address) === withoutHash(location.href) || address.startsWith("#");
      if (isHere || link.hasAttribute("download")) return;
      event.preventDefault();
      ${LEAVE}(address);
    }
    addEventListener("click", followLink);
    addEventListener("auxclick", followLink); // the middle button

    const takesText = ({ target }) => target.isContentEditable || target.matches?.("input, textarea");

    // Where there is nothing to write, copy or follow, the browser's own menu is about the browser.
    addEventListener("contextmenu", (event) => {
      const hasSelection = !getSelection().isCollapsed;
      const isOfUse = hasSelection || event.target.closest?.("a, img, audio, video");
      if (!isOfUse && !takesText(event)) event.preventDefault();
    });

    // The browser would open a file that is dropped where nothing takes it.
    const holdsFiles = (event) => event.dataTransfer.types.includes("Files");
    addEventListener("dragover", (event) => {
      if (event.defaultPrevented || !holdsFiles(event) || takesText(event)) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = "none";
    });
    addEventListener("drop", (event) => {
      if (holdsFiles(event) && event.target.type !== "file") event.preventDefault();
    });

    // The browser has no lower limit of its own. Asked while the person still drags, it would jump.
    let timer;
    addEventListener("resize", () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        const [width, height] = [Math.max(outerWidth, ${minWidth}), Math.max(outerHeight, ${minHeight})];
        if (window === top && (width > outerWidth || height > outerHeight)) resizeTo(width, height);
      }, 200);
    });`;
}
