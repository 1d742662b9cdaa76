import { memo, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { defaultFilter, rankItems } from "../../dialogs/default-filter";
import { useFuzzyListNav } from "../../dialogs/useFuzzyListNav";
import type { AppCommand } from "../../ui/app-command";
import { useTopLayer } from "../../ui/top-layer";
import { iconForCommandId } from "./glyphs";
import { type MenuPlace, POPOVER_WIDTH, ROW_HEIGHT } from "./placement";
import styles from "./SlashCommandPopover.module.css";

export interface SlashAnchor {
  query: string;
  /** `null` until the text is laid out: the menu hears the keys before it can be seen. */
  place: MenuPlace | null;
}

interface SlashCommandPopoverProps {
  /** `null` while the menu is closed. */
  anchor: SlashAnchor | null;
  commands: readonly AppCommand[];
  onPick: (command: AppCommand) => void;
  onClose: () => void;
}

/** What can be done where a "/" was typed. The text keeps the focus, and goes on filtering the list. */
export function SlashCommandPopover({ anchor, ...props }: SlashCommandPopoverProps) {
  return anchor && createPortal(<Popover anchor={anchor} {...props} />, document.body);
}

const collator = new Intl.Collator();

function Popover({
  anchor: { query, place },
  commands,
  onPick,
  onClose,
}: SlashCommandPopoverProps & { anchor: SlashAnchor }) {
  const byName = useMemo(
    () => commands.toSorted((a, b) => collator.compare(a.name, b.name)),
    [commands],
  );
  const rows = useMemo(
    () => rankItems(byName, (command) => defaultFilter(query, command, ({ name }) => name)),
    [byName, query],
  );
  const { cursor, setCursor, commitSelected, hearKey } = useFuzzyListNav(rows, onPick);
  const [rankedQuery, setRankedQuery] = useState(query);
  if (rankedQuery !== query) {
    setRankedQuery(query);
    setCursor(0);
  }

  useTopLayer({
    hearKey(event) {
      if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return;
      if (event.key === "Escape") onClose();
      else if (event.key === "Tab" && rows.length > 0) commitSelected();
      else return hearKey(event);
      event.preventDefault();
    },
    onCovered: onClose,
  });

  const menuRef = useRef<HTMLDivElement>(null);
  const closeFromOutside = useEffectEvent(({ target }: Event) => {
    const isInside = target instanceof Node && menuRef.current?.contains(target);
    if (!isInside || rows.length === 0) onClose();
  });
  useEffect(() => {
    const hear = (event: Event) => closeFromOutside(event);
    window.addEventListener("pointerdown", hear, { capture: true });
    return () => window.removeEventListener("pointerdown", hear, { capture: true });
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row is read from the page
  useLayoutEffect(() => {
    menuRef.current?.querySelector('[aria-current="true"]')?.scrollIntoView({ block: "nearest" });
  }, [cursor]);

  return (
    <div
      ref={menuRef}
      role="menu"
      aria-label="Slash commands"
      className={`qm-menu ${styles.menu}`}
      style={{
        width: POPOVER_WIDTH,
        ...(place ? { top: "auto", ...place } : { visibility: "hidden" }),
      }}
      onMouseDown={(event) => event.preventDefault()} // or the text would lose the focus
    >
      {rows.length === 0 && <p className={styles.empty}>No matching command</p>}
      {rows.map((command, i) => (
        <CommandRow
          key={command.id}
          command={command}
          index={i}
          isCurrent={i === cursor}
          onMoveCursor={setCursor}
          onPick={onPick}
        />
      ))}
    </div>
  );
}

interface CommandRowProps {
  command: AppCommand;
  index: number;
  isCurrent: boolean;
  onMoveCursor: (index: number) => void;
  onPick: (command: AppCommand) => void;
}

/** Drawn anew only when it changes, as the menu moves with each letter. */
const CommandRow = memo(function CommandRow({
  command,
  index,
  isCurrent,
  onMoveCursor,
  onPick,
}: CommandRowProps) {
  const { id, name, description, category } = command;
  return (
    <button
      type="button"
      role="menuitem"
      tabIndex={-1}
      aria-current={isCurrent}
      className={styles.row}
      style={{ height: ROW_HEIGHT }}
      onPointerMove={() => onMoveCursor(index)}
      onClick={() => onPick(command)}
    >
      <span className={styles.glyph}>
        {iconForCommandId(id) ?? <span className={styles.slash}>/</span>}
      </span>
      <span className={styles.text}>
        <span className={styles.name}>{name}</span>
        <span className={styles.description}>{description ?? category}</span>
      </span>
    </button>
  );
});
