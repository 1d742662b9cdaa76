import { type MouseEvent, useState } from "react";
import { NewNoteIcon } from "../icons";
import { PanelSurface } from "../panel/PanelSurface";
import type { ContextMenuItem } from "./items";
import { useContextMenu } from "./useContextMenu";

interface MenuStageProps {
  onChoose: (label: string) => void;
}

/** A text field with a menu, beside a panel with one, for their tests. */
export function MenuStage({ onChoose }: MenuStageProps) {
  const [text, setText] = useState("In the beginning");
  const entry = (label: string) => ({ label, onSelect: () => onChoose(label) });
  const items: ContextMenuItem[] = [
    entry("Copy"),
    { ...entry("Paste"), disabled: true },
    { ...entry("Open in a new tab"), icon: <NewNoteIcon /> },
    { kind: "separator" },
    { ...entry("Delete"), kind: "danger" },
  ];
  const { open, portal } = useContextMenu(items);
  function openMenu(event: MouseEvent) {
    event.preventDefault();
    open(event.clientX, event.clientY);
  }

  return (
    <div style={{ display: "flex", height: "100%" }}>
      <textarea
        style={{ flex: 1 }}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onContextMenu={openMenu}
      />
      <div style={{ width: 320 }}>
        <PanelSurface
          label="Notes"
          actions={[{ ...entry("New note"), id: "new", icon: NewNoteIcon, title: "New note (⌘N)" }]}
        >
          <button type="button" onClick={() => onChoose("row")}>
            Psalm 23
          </button>
          <div style={{ height: 2000 }} />
        </PanelSurface>
      </div>
      {portal}
    </div>
  );
}
