import { type ComponentType, memo, useState } from "react";
import type { LeftSidebarPanel } from "../../shared/workspace";
import { dockRef } from "../ui/dock-ground";
import {
  AiIcon,
  BibleIcon,
  GraphIcon,
  HeatmapIcon,
  type IconProps,
  MapIcon,
  PresentIcon,
  SettingsIcon,
} from "../ui/icons";
import styles from "./MacDock.module.css";
import type { PanelActions } from "./panel-context";
import { SIDEBAR_PANELS } from "./panels";

/** Of every tile's box, in px. */
const BASE = 44;
const HOVER_SCALE = 1.25;
const PRESS_FACTOR = 0.92;
const HOVER_LIFT = 4;
const ICON_SIZE = 22;

/** What the dock's tiles open. A tile without its action isn't drawn. */
export interface DockActions extends Pick<PanelActions, "onOpenBible" | "onOpenHeatmap"> {
  /** Shows a panel in the left column, which opens. */
  onSelectPanel: (panel: LeftSidebarPanel) => void;
  onCloseSidebar: () => void;
  /** Gives a canvas the window for itself. */
  onOpenCanvas?: () => void;
  /** Shows or hides the assistant. */
  onOpenAi?: () => void;
  onOpenGraph?: () => void;
  onOpenMaps?: () => void;
  onOpenPresent?: () => void;
  onOpenSettings?: () => void;
}

interface MacDockProps {
  activePanel: LeftSidebarPanel;
  sidebarOpen: boolean;
  /** Whether the assistant shows in the right column. */
  aiActive: boolean;
  actions: DockActions;
}

interface DockItem {
  id: string;
  label: string;
  icon: ComponentType<IconProps>;
  active?: boolean;
  /** By which the feature tour finds it. */
  tour?: string;
  onClick: (() => void) | undefined;
}

/** The bar of tiles at the bottom of the window. */
export const MacDock = memo(function MacDock(props: MacDockProps) {
  const [hoveredId, setHoveredId] = useState<string | null>(null);
  const [pressedId, setPressedId] = useState<string | null>(null);
  const unlessNewer = (id: string) => (current: string | null) => (current === id ? null : current);

  return (
    <div
      ref={dockRef}
      className={styles.dock}
      data-beside-sidebar={props.sidebarOpen || undefined}
      role="toolbar"
      aria-label="Workspace dock"
    >
      {listDockItems(props).map(({ id, label, icon: Icon, active, tour, onClick }) => {
        const scale = id === hoveredId ? HOVER_SCALE : 1;
        const lift = id === hoveredId ? HOVER_LIFT : 0;
        const drawnScale = id === pressedId ? scale * PRESS_FACTOR : scale;
        return (
          <button
            key={id}
            type="button"
            className={styles.tile}
            style={{ width: BASE, height: BASE }}
            aria-label={label}
            aria-pressed={active}
            data-tour={tour}
            onClick={onClick}
            onPointerEnter={() => setHoveredId(id)}
            onPointerLeave={() => {
              setHoveredId(unlessNewer(id));
              setPressedId(unlessNewer(id));
            }}
            onPointerDown={() => setPressedId(id)}
            onPointerUp={() => setPressedId(null)}
            onPointerCancel={() => setPressedId(null)}
          >
            <span
              className={styles.drawn}
              style={{ transform: `translateY(${-lift}px) scale(${drawnScale})` }}
            >
              <Icon size={Math.round(ICON_SIZE * scale)} />
            </span>
            <span className={styles.label} data-theme="dark" aria-hidden="true">
              {label}
            </span>
          </button>
        );
      })}
    </div>
  );
});

function listDockItems({ activePanel, sidebarOpen, aiActive, actions }: MacDockProps): DockItem[] {
  const panels = SIDEBAR_PANELS.filter(({ id }) => id !== "bible" && id !== "search");
  const panelItems = panels.map(({ id, label, icon }): DockItem => {
    const active = sidebarOpen && id === activePanel;
    function showPanel(): void {
      actions.onSelectPanel(id);
      if (id === "canvases") actions.onOpenCanvas?.();
    }
    const onClick = active ? actions.onCloseSidebar : showPanel;
    return { id: `panel:${id}`, label, icon, active, onClick };
  });
  const items: DockItem[] = [
    ...panelItems,
    {
      id: "util:ai",
      label: "AI assistant",
      icon: AiIcon,
      active: aiActive,
      tour: "dock-ai",
      onClick: actions.onOpenAi,
    },
    { id: "util:bible", label: "Open Bible", icon: BibleIcon, onClick: actions.onOpenBible },
    {
      id: "util:graph",
      label: "Graph View",
      icon: GraphIcon,
      tour: "dock-graph",
      onClick: actions.onOpenGraph,
    },
    {
      id: "util:heatmap",
      label: "Most-Cited Verses",
      icon: HeatmapIcon,
      onClick: actions.onOpenHeatmap,
    },
    { id: "util:maps", label: "Atlas", icon: MapIcon, onClick: actions.onOpenMaps },
    { id: "util:present", label: "Present", icon: PresentIcon, onClick: actions.onOpenPresent },
    { id: "util:settings", label: "Settings", icon: SettingsIcon, onClick: actions.onOpenSettings },
  ];
  return items.filter(({ onClick }) => onClick);
}
