import { OWN_WINDOW_ITEM } from "../shared/browser-keys";
import type { MenuCommands } from "../shared/commands";
import { KEY_ITEM, keyProtocol, PROOF_PREFIX, WIRE_PROTOCOL, withSecret } from "../shared/wire";
import { createApi } from "./api";
import { Connection } from "./connection";
import { hearUntakenKeys } from "./keys";
import { postLastWords } from "./last-words";
import { followLinkIndex } from "./link-index";

/**
 * While the host is attached to its window, the page may take this long over "beforeunload", as the
 * back end may stand still for a moment.
 */
const OWN_WINDOW_LEAVING_TIMEOUT_MS = 5000;

const pageId = crypto.randomUUID();
/** Up to this time on the clock of `performance` nobody ends the page. */
let mayStayUntil = 0;

const connection = new Connection({
  async openSocket() {
    const key = sessionStorage.getItem(KEY_ITEM) ?? "";
    await askForProof(key);
    const address = `ws://${location.host}/${pageId}`;
    const socket = new WebSocket(address, [WIRE_PROTOCOL, keyProtocol(key)]);
    socket.addEventListener("close", closeFrames);
    return socket;
  },
  adviseOnLoss: () =>
    sessionStorage.getItem(OWN_WINDOW_ITEM)
      ? "Please try again."
      : "If you have started it again, open the address that it prints in this tab.",
  onReturn: () => dispatchEvent(new Event("quillmarsh:reconnected")),
  sayLastWords: () => sayLastWords(true),
  postLastWords(frames) {
    const address = withSecret("/last-words/", sessionStorage.getItem(KEY_ITEM) ?? "");
    return postLastWords(address, pageId, frames, mayStayUntil);
  },
});
const { linkIndexTransfer, ...api } = createApi(connection);
let listMenuCommands = (): MenuCommands => [[], {}];
Object.assign(window, {
  api: {
    ...api,
    linkIndex: followLinkIndex(linkIndexTransfer),
    menu: {
      ...api.menu,
      setCommands(list: () => MenuCommands) {
        listMenuCommands = list;
      },
    },
  },
});

hearUntakenKeys(() => void api.menu.showBar(...listMenuCommands()));

connectWithKey();
// Whoever opened the window stores the key and says so. A ready line's address that is opened in this
// very tab changes only the hash.
addEventListener("quillmarsh:key", connectWithKey);
addEventListener("hashchange", connectWithKey);

addEventListener("beforeunload", () => {
  if (sessionStorage.getItem(OWN_WINDOW_ITEM)) {
    mayStayUntil = performance.now() + OWN_WINDOW_LEAVING_TIMEOUT_MS;
  }
  connection.setLeaving(true);
  sayLastWords(false);
  mayStayUntil = 0;
  setTimeout(() => connection.setLeaving(false)); // the person may choose to stay
});
addEventListener("pagehide", () => connection.setLeaving(true));
addEventListener("pageshow", () => connection.setLeaving(false));

/** `isGoing` tells whether the page goes for sure, as nobody can choose to stay any more. */
function sayLastWords(isGoing: boolean): void {
  dispatchEvent(new CustomEvent("quillmarsh:leaving", { detail: isGoing }));
}

/**
 * Fails unless whoever listens at the page's port knows the key. When the program has ended, that can be
 * anybody: the page tells it neither the key nor what it still holds.
 */
async function askForProof(key: string): Promise<void> {
  const question = `${PROOF_PREFIX}${crypto.randomUUID()}`;
  const answer = await (await fetch(question)).text();
  const encoder = new TextEncoder();
  const algorithm = { name: "HMAC", hash: "SHA-256" };
  const hmacKey = await crypto.subtle.importKey("raw", encoder.encode(key), algorithm, false, [
    "sign",
  ]);
  const proof = new Uint8Array(await crypto.subtle.sign("HMAC", hmacKey, encoder.encode(question)));
  if (answer !== Array.from(proof, (byte) => byte.toString(16).padStart(2, "0")).join("")) {
    throw new Error("Another program listens here");
  }
}

/**
 * Lets no frame load anything more, until the page itself is loaded again. For a PDF whoever has the port by
 * now could answer with a page, which would read this one.
 */
function closeFrames(): void {
  const policy = document.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = "frame-src 'none'";
  document.head.append(policy);
}

function connectWithKey(): void {
  const key = new URLSearchParams(location.hash.slice(1)).get("key");
  if (key) {
    sessionStorage.setItem(KEY_ITEM, key);
    history.replaceState(history.state, "", location.pathname + location.search);
  }
  if (sessionStorage.getItem(KEY_ITEM)) connection.connect();
}
