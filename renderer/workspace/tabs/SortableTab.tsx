import { useSortable } from "@dnd-kit/sortable";
import { CSS } from "@dnd-kit/utilities";
import type { MouseEvent, ReactNode } from "react";
import type { TabPath } from "../../../shared/workspace";
import { PinIcon } from "../../ui/icons";
import { tabLabel } from "../tab-paths";
import { tabDndId } from "./drop-target";
import styles from "./SortableTab.module.css";
import type { TabSize } from "./TabBar";
import { useWorkspaceDnd } from "./WorkspaceDnd";

interface SortableTabProps {
  /** Of the tab's element, by which its list names it. */
  id: string | undefined;
  groupId: string;
  path: TabPath;
  isActive: boolean;
  isPinned: boolean;
  size: TabSize;
  onActivate: (path: TabPath, isPressed: boolean) => void;
  onClose: (path: TabPath) => void;
  onTogglePin?: (path: TabPath) => void;
  /** With the pointer's place in the window. */
  onRequestContextMenu: (path: TabPath, x: number, y: number) => void;
}

/** One tab of a strip, which can be dragged by any part of it but its small button. */
export function SortableTab({
  id,
  groupId,
  path,
  isActive,
  isPinned,
  size,
  onActivate,
  onClose,
  onTogglePin,
  onRequestContextMenu,
}: SortableTabProps) {
  const { setNodeRef, listeners, transform, transition, isDragging, isOver } = useSortable({
    id: tabDndId(groupId, path),
  });
  const { draggingFromGroupId } = useWorkspaceDnd();
  const label = tabLabel(path);

  function openMenu(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    onRequestContextMenu(path, event.clientX, event.clientY);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons are what the keyboard reaches
    <div
      ref={setNodeRef}
      className={`${styles.tab} ${styles[size]}`}
      // Moved aside, never stretched to a neighbour's width.
      style={{ transform: CSS.Translate.toString(transform), transition }}
      data-active={isActive || undefined}
      data-dragging={isDragging || undefined}
      data-drop-before={(isOver && draggingFromGroupId !== groupId) || undefined}
      onContextMenu={openMenu}
      onMouseDown={(event) => event.button === 1 && event.preventDefault()} // or the strip would scroll
      onAuxClick={(event) => event.button === 1 && onClose(path)}
      {...listeners}
    >
      <button
        type="button"
        id={id}
        role="tab"
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        className={styles.label}
        title={path}
        onClick={({ detail }) => onActivate(path, detail > 0)}
      >
        {isPinned && (
          <span className={styles.pin} title="Pinned">
            <PinIcon size={11} />
          </span>
        )}
        <span className="qm-one-line">
          <bdi>{label}</bdi>
        </span>
      </button>
      {!isPinned && (
        <SmallButton
          kind="close"
          name={`Close ${label}`}
          onClick={(event) => {
            if (event.detail === 0) focusNeighbor(event.currentTarget.parentElement);
            onClose(path);
          }}
        >
          ×
        </SmallButton>
      )}
      {isPinned && onTogglePin && (
        <SmallButton kind="unpin" name={`Unpin ${label}`} onClick={() => onTogglePin(path)}>
          <PinIcon size={11} />
        </SmallButton>
      )}
    </div>
  );
}

/** After a key press the focus stays in the strip, with the tab that takes the closed one's place. */
function focusNeighbor(tab: Element | null): void {
  const neighbor = tab?.nextElementSibling ?? tab?.previousElementSibling;
  neighbor?.querySelector<HTMLElement>('[role="tab"]')?.focus();
}

interface SmallButtonProps {
  kind: "close" | "unpin";
  name: string;
  onClick: (event: MouseEvent<HTMLElement>) => void;
  children: ReactNode;
}

/** The button at a tab's end. A press on it is none on the tab. */
function SmallButton({ kind, name, onClick, children }: SmallButtonProps) {
  return (
    <button
      type="button"
      className={styles.smallButton}
      data-kind={kind}
      title={kind === "close" ? "Close tab" : "Unpin tab"}
      aria-label={name}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        onClick(event);
      }}
    >
      {children}
    </button>
  );
}
