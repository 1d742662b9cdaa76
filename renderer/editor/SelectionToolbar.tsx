import type { Extension } from "@codemirror/state";
import { EditorView } from "@codemirror/view";
import { useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import type { Holder } from "./holder";
import type { NoteActions } from "./note-actions";
import type { InlineAiPreset } from "./rewrite/inline-ai";
import styles from "./SelectionToolbar.module.css";
import { followOnScreen, isInSight } from "./screen-places";
import { clamp } from "./text-operations";

/** The middle of a selection's upper edge, in px of the window. */
export interface ToolbarAnchor {
  x: number;
  y: number;
}

interface SelectionToolbarProps {
  /** `null` without a selection. */
  anchor: ToolbarAnchor | null;
  /** Left out, they aren't offered. */
  actions?: NoteActions;
  /** Lets the assistant write the selected words anew. Left out, nobody can. */
  onRewrite?: (preset?: InlineAiPreset) => void;
}

const SCREEN_MARGIN = 8;

/** What can be done with the selected words, above them. */
export function SelectionToolbar({ anchor, actions, onRewrite }: SelectionToolbarProps) {
  const entries = [
    ...(onRewrite
      ? [
          { label: "Make it Better", onClick: () => onRewrite("improve") },
          { label: "Elaborate", onClick: () => onRewrite("elaborate") },
          { label: "Shorten", onClick: () => onRewrite("shorten") },
          { label: "Ask AI…", onClick: () => onRewrite() },
        ]
      : []),
    ...(actions
      ? [
          { label: "Link to note", onClick: actions.onLinkSelectionToNote },
          { label: "Move to new note", onClick: actions.onMoveSelectionToNewNote },
          { label: "Insert note here", onClick: actions.onInsertAnotherNoteHere },
        ]
      : []),
  ];
  if (!anchor || entries.length === 0) return null;
  return createPortal(<Toolbar {...anchor} entries={entries} />, document.body);
}

interface ToolbarProps extends ToolbarAnchor {
  entries: readonly { label: string; onClick: () => void }[];
}

function Toolbar({ x, y, entries }: ToolbarProps) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const toolbar = ref.current;
    if (!toolbar) return;
    const margin = toolbar.offsetWidth / 2 + SCREEN_MARGIN;
    toolbar.style.left = `${clamp(x, margin, innerWidth - margin)}px`;
  }, [x]);

  return (
    <div
      ref={ref}
      role="toolbar"
      aria-label="Selection actions"
      className={styles.toolbar}
      style={{ top: y }}
      onMouseDown={(event) => event.preventDefault()} // or focus and selection would be gone
    >
      {entries.map(({ label, onClick }) => (
        <button key={label} type="button" className={styles.action} onClick={onClick}>
          {label}
        </button>
      ))}
    </div>
  );
}

/** Reports where the toolbar belongs. It waits until the mouse has done with selecting. */
export function followSelection(onMove: Holder<(anchor: ToolbarAnchor | null) => void>): Extension {
  let isPressed = false;
  return [
    EditorView.domEventObservers({
      mousedown() {
        isPressed = true;
        const pressing = new AbortController();
        const release = () => {
          isPressed = false;
          pressing.abort();
        };
        for (const type of ["pointerup", "pointercancel"]) {
          window.addEventListener(type, release, { capture: true, signal: pressing.signal });
        }
      },
    }),
    followOnScreen((view) => (isPressed ? null : findAnchor(view)), onMove),
  ];
}

function findAnchor(view: EditorView): ToolbarAnchor | null {
  const { from, to, empty } = view.state.selection.main;
  if (empty || view.root.activeElement !== view.contentDOM) return null;
  const start = view.coordsAtPos(from, 1);
  const end = view.coordsAtPos(to, -1);
  if (!start || !end) return null;
  const x = (Math.min(start.left, end.left) + Math.max(start.right, end.right)) / 2;
  const y = Math.min(start.top, end.top);
  return isInSight(view, y) ? { x, y } : null;
}
