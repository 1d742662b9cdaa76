import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { type AnchorRect, type Corner, placeActionBar, type Size } from "../scripture/placement";
import { useTopLayer } from "../ui/top-layer";

/** Something that can be done with a text of the chat. */
export interface ChatAction {
  id: string;
  label: string;
  /** Its tooltip; left out, the label. */
  hint?: string;
  onSelect: () => Promise<void>;
}

/** Where the menu was asked for, and for what. */
export interface OpenChatMenu {
  anchorRect: AnchorRect;
  caption: string;
  actions: ChatAction[];
  /** What opened it by a key: the menu then takes the focus, and gives it back. */
  opener?: HTMLElement;
}

const WINDOW_MARGIN = 8;

/** The menu stands like the bar of selected verses, but always inside the window. */
export function computePosition(anchor: AnchorRect, menu: Size, window: Size): Corner {
  const { top, left } = placeActionBar(anchor, menu, window.width);
  return { top: Math.min(top, window.height - menu.height - WINDOW_MARGIN), left };
}

interface ChatActionMenuFloatingProps {
  /** `null` while nothing was asked for. */
  menu: OpenChatMenu | null;
  onClose: () => void;
}

/** A bar of actions above the page, for what is selected or for a Bible reference. */
export function ChatActionMenuFloating({ menu, onClose }: ChatActionMenuFloatingProps) {
  return menu && createPortal(<FloatingMenu menu={menu} onClose={onClose} />, document.body);
}

function FloatingMenu({ menu, onClose }: { menu: OpenChatMenu; onClose: () => void }) {
  const { anchorRect, caption, actions, opener } = menu;
  const ref = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const size = { width: element.offsetWidth || 240, height: element.offsetHeight || 36 };
    const { innerWidth: width, innerHeight: height } = window;
    const { top, left } = computePosition(anchorRect, size, { width, height });
    element.style.top = `${top}px`;
    element.style.left = `${left}px`;
    if (opener) element.querySelector("button")?.focus();
  }, [anchorRect, opener]);

  /** Whoever was in the menu goes on at what opened it, unless the focus has gone to the note. */
  function finish(): void {
    if (ref.current?.contains(document.activeElement)) opener?.focus({ preventScroll: true });
    onClose();
  }
  useTopLayer({
    hearKey(event) {
      if (event.key !== "Escape") return;
      event.preventDefault();
      finish();
    },
    onCovered: onClose,
  });
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const listening = new AbortController();
    for (const type of ["resize", "blur"]) {
      window.addEventListener(type, () => close(), { signal: listening.signal });
    }
    return () => listening.abort();
  }, []);

  return (
    <div
      ref={ref}
      role="toolbar"
      aria-label="Chat content actions"
      className="qm-menu ai-action-menu"
      // A press would take the focus, and the selection with it.
      onMouseDown={(event) => event.preventDefault()}
    >
      <span className="qm-one-line ai-action-caption">{caption}</span>
      {actions.map((action) => (
        <ChatActionButton key={action.id} action={action} onDone={finish} />
      ))}
    </div>
  );
}

interface ChatActionButtonProps {
  action: ChatAction;
  /** Runs when the action has ended, even when it failed. */
  onDone?: () => void;
}

export function ChatActionButton({ action, onDone }: ChatActionButtonProps) {
  const [isBusy, setIsBusy] = useState(false);
  return (
    <button
      type="button"
      className="ai-action"
      title={action.hint ?? action.label}
      disabled={isBusy}
      onClick={async (event) => {
        event.preventDefault();
        event.stopPropagation();
        setIsBusy(true);
        await action.onSelect().catch(() => {}); // it has told how it ended
        setIsBusy(false);
        onDone?.();
      }}
    >
      {action.label}
    </button>
  );
}
