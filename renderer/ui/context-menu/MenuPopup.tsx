import {
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { inSystemWords } from "../platform";
import { useTopLayer } from "../top-layer";
import { type ContextMenuEntry, type ContextMenuItem, isSeparator } from "./items";
import styles from "./MenuPopup.module.css";
import { placeMenu } from "./placement";

/** A point of the window. Each opening has a new one, even in the same place. */
export interface MenuPoint {
  x: number;
  y: number;
}

interface MenuPopupProps {
  /** Where the menu was asked for; `null` while it is closed. */
  open: MenuPoint | null;
  /** Stands above the items. */
  title?: string;
  items: ContextMenuItem[];
  onClose: () => void;
}

/** A menu at a point. It hears the keys while it is open, but never takes the focus. Typing closes it. */
export function MenuPopup({ open, ...menu }: MenuPopupProps) {
  return open && createPortal(<Menu point={open} {...menu} />, document.body);
}

type MenuProps = Omit<MenuPopupProps, "open"> & { point: MenuPoint };

function Menu({ point, title, items, onClose }: MenuProps) {
  const menuRef = useRef<HTMLDivElement>(null);
  // The owner makes its items anew at each drawing. They are new to the person when they say so.
  const wording = JSON.stringify(
    items.map((item) => (isSeparator(item) ? null : [item.label, item.disabled])),
  );
  const navigable = items.flatMap((item, i) => (canBeChosen(item) ? [i] : []));
  const [moved, setMoved] = useState<{ point: MenuPoint; wording: string; to: number }>();
  const isMoved = moved?.point === point && moved.wording === wording;
  const active = isMoved ? moved.to : navigable[0];
  const activate = (index: number) => setMoved({ point, wording, to: index });

  // biome-ignore lint/correctness/useExhaustiveDependencies: other words take other room
  useLayoutEffect(() => {
    const menu = menuRef.current;
    if (!menu) return;
    const size = { width: menu.offsetWidth, height: menu.offsetHeight };
    const { left, top } = placeMenu(point, size, { width: innerWidth, height: innerHeight });
    menu.style.left = `${left}px`;
    menu.style.top = `${top}px`;
  }, [point, wording]);

  function choose({ onSelect }: ContextMenuEntry) {
    try {
      onSelect();
    } finally {
      onClose();
    }
  }

  /** Whether the key was meant for the menu. */
  function actOnKey(key: string): boolean {
    const item = active === undefined ? undefined : items[active];
    switch (key) {
      case "Escape":
        onClose();
        return true;
      case "ArrowDown":
      case "ArrowUp": {
        const next = stepThrough(navigable, active, key === "ArrowDown" ? 1 : -1);
        if (next === undefined) return false;
        activate(next);
        menuRef.current?.children[next]?.scrollIntoView({ block: "nearest" });
        return true;
      }
      case "Enter":
        if (!item || !canBeChosen(item)) return false;
        choose(item);
        return true;
      default:
        return false;
    }
  }

  useTopLayer({
    hearKey(event) {
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      if (actOnKey(event.key)) event.preventDefault();
    },
    onCovered: onClose,
  });
  const closeFromOutside = useEffectEvent((event: Event) => {
    const isInside = event.target instanceof Node && menuRef.current?.contains(event.target);
    if (!isInside) onClose();
  });
  useEffect(() => {
    const listening = new AbortController();
    // On the way down, so before what is pressed acts.
    const options = { capture: true, signal: listening.signal };
    for (const type of ["pointerdown", "contextmenu", "scroll", "resize", "beforeinput"]) {
      window.addEventListener(type, (event) => closeFromOutside(event), options);
    }
    return () => listening.abort();
  }, []);

  return (
    <div
      ref={menuRef}
      role="menu"
      aria-label={title}
      className={`qm-menu ${styles.menu}`}
      {...KEPT_INSIDE}
    >
      {items.map((item, i) =>
        isSeparator(item) ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: two entries may say the same
          <hr key={i} className={styles.separator} />
        ) : (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: two entries may say the same
            key={i}
            type="button"
            role="menuitem"
            tabIndex={-1}
            className={`qm-menu-row ${styles.entry}`}
            aria-disabled={item.disabled}
            data-active={i === active || undefined}
            data-kind={item.kind}
            onPointerMove={() => canBeChosen(item) && i !== active && activate(i)}
            onClick={() => canBeChosen(item) && choose(item)}
          >
            {item.icon && <span className={styles.icon}>{item.icon}</span>}
            <span className="qm-one-line">{inSystemWords(item.label)}</span>
          </button>
        ),
      )}
    </div>
  );
}

/** For React the owner is above the menu, but what happens here is no press or click on it. */
const KEPT_INSIDE = {
  onPointerDown: (event: SyntheticEvent) => event.stopPropagation(),
  onClick: (event: SyntheticEvent) => event.stopPropagation(),
  onMouseDown: dropEvent, // a press would take the focus
  onContextMenu: dropEvent,
};

function dropEvent(event: SyntheticEvent): void {
  event.stopPropagation();
  event.preventDefault();
}

function canBeChosen(item: ContextMenuItem): item is ContextMenuEntry {
  return !isSeparator(item) && !item.disabled;
}

/** The entry after or before the active one, round the ends. */
function stepThrough(
  navigable: number[],
  active: number | undefined,
  step: 1 | -1,
): number | undefined {
  const place = active === undefined ? -1 : navigable.indexOf(active);
  if (place < 0) return navigable.at(step === 1 ? 0 : -1);
  return navigable.at((place + step) % navigable.length);
}
