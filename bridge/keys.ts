import { isBrowserCommand, OWN_WINDOW_ITEM } from "../shared/browser-keys";

/** How long keys wait for the menu bar, whose code may have to load first. */
const MENU_BAR_TIMEOUT_MS = 2000;

const IS_MAC = /Mac|iPhone|iPad/.test(navigator.platform);

/**
 * Ends the browser's commands in the program's own window, when nobody in the page has taken their
 * keys. `onAlt` is called when Alt was pressed and released alone, but on macOS: there it types.
 */
export function hearUntakenKeys(onAlt: () => void): void {
  const hear = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (key.length === 1 && !ctrlKey && !metaKey && !altKey) return; // no command
    const ownWindow = sessionStorage.getItem(OWN_WINDOW_ITEM);
    if (!isBrowserCommand(event, IS_MAC, ownWindow)) return;
    afterAllOthers(event, () => event.preventDefault());
  };
  addEventListener("keydown", hear, true);
  if (!IS_MAC) hearAlt(onAlt);
}

/**
 * Runs `act` when every other listener has had the event, also those that are still to be added, and
 * when one of them keeps it from going further up.
 */
function afterAllOthers(event: Event, act: () => void): void {
  const listening = new AbortController();
  for (const target of event.composedPath()) {
    const listener = () => {
      // What a listener has stopped ends with the element that it belongs to.
      if (target === window || event.cancelBubble) act();
    };
    target.addEventListener(event.type, listener, { signal: listening.signal });
  }
  setTimeout(() => listening.abort());
}

function hearAlt(onAlt: () => void): void {
  /** Where the window was when Alt was pressed alone; `null` while it isn't. */
  let pressedAt: string | null = null;
  const forget = () => {
    pressedAt = null;
  };
  const hearDown = (event: KeyboardEvent) => {
    const isAlone = event.key === "Alt" && !event.ctrlKey && !event.metaKey && !event.shiftKey;
    if (isAlone) event.preventDefault(); // or the browser's own menu would take the focus
    if (!event.repeat) pressedAt = isAlone ? describePlace() : null;
  };
  const hearUp = (event: KeyboardEvent) => {
    if (event.key === "Alt" && pressedAt === describePlace()) {
      onAlt();
      holdKeysForMenuBar();
    }
    forget();
  };
  addEventListener("keydown", hearDown, true);
  addEventListener("keyup", hearUp, true);
  // Alt was held for a click or a turn of the wheel, or to go to another window.
  for (const type of ["pointerdown", "wheel", "blur"]) addEventListener(type, forget, true);
}

/** Many a desktop moves or resizes a window by Alt and the mouse, of which the page hears nothing. */
function describePlace(): string {
  return [screenX, screenY, outerWidth, outerHeight].join(" ");
}

/** Whoever goes on at once means the menu bar: until it is drawn, its keys must not reach a note. */
function holdKeysForMenuBar(): void {
  const held: KeyboardEvent[] = [];
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  const hold = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    held.push(event);
  };
  const handOver = () => {
    waiting.abort();
    for (const { type, key, code } of held) {
      document.activeElement?.dispatchEvent(new KeyboardEvent(type, { key, code }));
    }
  };
  addEventListener("keydown", hold, options);
  addEventListener("quillmarsh:drawn", handOver, options);
  setTimeout(() => waiting.abort(), MENU_BAR_TIMEOUT_MS);
}
