import type { ComponentType, MouseEvent, ReactNode } from "react";
import { useContextMenu } from "../context-menu/useContextMenu";
import type { IconProps } from "../icons";
import { PanelHeader, PanelHeaderAction } from "./PanelHeader";
import styles from "./PanelSurface.module.css";

/** Something that a panel offers in its header and in the menu of its empty area. */
export interface PanelAction {
  id: string;
  label: string;
  icon: ComponentType<IconProps>;
  onSelect: () => void;
  /** The header button's tooltip and name, where `label` doesn't serve. */
  title?: string;
  ariaLabel?: string;
}

interface PanelSurfaceProps {
  label: string;
  actions?: PanelAction[];
  children: ReactNode;
}

/**
 * The frame of every panel in the left column: a header above a body that scrolls. A row with a menu
 * of its own stops its right clicks; all others open the panel's.
 */
export function PanelSurface({ label, actions = [], children }: PanelSurfaceProps) {
  const { open, portal } = useContextMenu(
    actions.map(({ label, onSelect }) => ({ label, onSelect })),
  );
  function openMenu(event: MouseEvent) {
    if (actions.length === 0) return;
    event.preventDefault();
    open(event.clientX, event.clientY);
  }

  return (
    <section className={styles.surface}>
      <PanelHeader label={label}>
        {actions.length > 0 &&
          actions.map(({ id, label, icon: Icon, onSelect, title = label, ariaLabel = label }) => (
            <PanelHeaderAction key={id} title={title} ariaLabel={ariaLabel} onClick={onSelect}>
              <Icon size={15} />
            </PanelHeaderAction>
          ))}
      </PanelHeader>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the header offers the same by keyboard */}
      <div className={styles.body} onContextMenu={openMenu}>
        {children}
      </div>
      {portal}
    </section>
  );
}
