import type { RightSidebarMode } from "./columns";
import styles from "./GraphSidebarModeToggle.module.css";

interface GraphSidebarModeToggleProps {
  mode: RightSidebarMode;
  onChange: (mode: RightSidebarMode) => void;
}

const TABS = [
  { mode: "note", label: "Controls" },
  { mode: "ai", label: "AI" },
] as const;

/** Beside the graph: its controls, or the assistant. */
export function GraphSidebarModeToggle({ mode, onChange }: GraphSidebarModeToggleProps) {
  return (
    <div className={styles.toggle} role="tablist" aria-label="Right sidebar mode">
      {TABS.map((tab) => (
        <button
          key={tab.mode}
          type="button"
          role="tab"
          aria-selected={tab.mode === mode}
          className={styles.tab}
          onClick={() => onChange(tab.mode)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
