import type { Store } from "../stores/store";

/** Holds the place in the right column where the focused pane's graph puts its controls. */
export function GraphControlsSlot({ slot }: { slot: Store<HTMLElement | null> }) {
  return (
    <div
      ref={(element) => slot.setState(element)}
      style={{ flex: 1, minHeight: 0 }}
      data-tour="graph-controls-slot"
    />
  );
}
