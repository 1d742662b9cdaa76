import { isBrowserCommand, OWN_WINDOW_ITEM } from "../../../shared/browser-keys";
import type { Drawing } from "../drawing";

/** A document of its own that lies over the page while a drawing shows. */
export interface Frame {
  body: HTMLElement;
  /** Takes it away. The focus goes back to where it was. */
  close(): void;
}

const FRAME_STYLE = `
  dialog.file-dialog {
    box-sizing: border-box;
    width: min(860px, 100vw - 32px);
    max-width: none;
    height: min(580px, 100vh - 32px);
    max-height: none;
    border: 1px solid var(--color-codex-line-strong);
    border-radius: var(--radius-lg);
    background: var(--color-codex-raised);
    box-shadow: var(--shadow-raised);
  }
  dialog.file-dialog::backdrop {
    background: var(--color-codex-backdrop);
  }
  dialog.menu-bar {
    width: 100vw;
    max-width: none;
    height: 100vh;
    max-height: none;
    border: 0;
    background: none;
  }
  dialog.menu-bar::backdrop {
    background: none;
  }
  dialog {
    padding: 0;
    overflow: hidden;
  }
  iframe {
    display: block;
    width: 100%;
    height: 100%;
    border: 0;
  }`;

/**
 * Puts a frame over the page, which can't be used until `close`. It looks like the page: it links the
 * page's own style sheets and follows its theme. The page's scripts can't reach into it, and hear no key
 * that is pressed there.
 */
export async function openFrame(
  kind: Drawing["kind"],
  label: string,
  onCancel: () => void,
): Promise<Frame> {
  const host = document.createElement("div");
  const shadow = host.attachShadow({ mode: "closed" });
  const style = document.createElement("style");
  style.textContent = FRAME_STYLE;
  const dialog = document.createElement("dialog");
  dialog.className = kind;
  dialog.ariaLabel = label;
  const iframe = document.createElement("iframe");
  iframe.name = "quillmarsh-overlay"; // the page can't see this name, but tests can
  iframe.srcdoc = "<!doctype html>";
  dialog.append(iframe);
  shadow.append(style, dialog);

  const loaded = new Promise((resolve) => iframe.addEventListener("load", resolve));
  document.documentElement.append(host);
  await loaded;
  const inside = iframe.contentDocument as Document;
  await linkStyleSheets(inside);
  const stopFollowing = followTheme(inside.documentElement);
  inside.addEventListener("keydown", stopBrowserCommand, true);
  // The page sends what was pressed before the drawing showed.
  host.addEventListener("keydown", ({ key, code, isTrusted }) => {
    const late = new KeyboardEvent("keydown", { key, code, bubbles: true, cancelable: true });
    if (!isTrusted) inside.activeElement?.dispatchEvent(late);
  });

  dialog.addEventListener("cancel", (event) => {
    event.preventDefault();
    onCancel();
  });
  // A click beside the dialog would take the focus, and with it the keyboard, back to the page.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());

  dialog.showModal();
  return {
    body: inside.body,
    close() {
      stopFollowing();
      dialog.close();
      host.remove();
    },
  };
}

/** The page stops these itself, but hears nothing of what is pressed here. */
function stopBrowserCommand(event: KeyboardEvent): void {
  const isMac = navigator.platform.startsWith("Mac");
  const ownWindow = sessionStorage.getItem(OWN_WINDOW_ITEM);
  if (isBrowserCommand(event, isMac, ownWindow)) event.preventDefault();
}

/** Resolves when everything has its look. */
async function linkStyleSheets(inside: Document): Promise<void> {
  const sheets = document.querySelectorAll<HTMLLinkElement>("link[rel=stylesheet]");
  const addresses = [...Array.from(sheets, ({ href }) => href), "/overlay.css"];
  await Promise.all(
    addresses.map((href) => {
      const link = inside.createElement("link");
      Object.assign(link, { rel: "stylesheet", href: new URL(href, location.origin).href });
      inside.head.append(link);
      return new Promise((resolve) => {
        link.addEventListener("load", resolve);
        link.addEventListener("error", resolve); // better a plain dialog than none
      });
    }),
  );
}

function followTheme(root: HTMLElement): () => void {
  const page = document.documentElement;
  const copy = () => {
    root.lang = page.lang;
    Object.assign(root.dataset, page.dataset); // the theme, and the system for its scroll bars
  };
  copy();
  const observer = new MutationObserver(copy);
  observer.observe(page, { attributeFilter: ["data-theme"] });
  return () => observer.disconnect();
}
