import { usePartOf, useStore } from "../../stores/store";
import type { ScriptureInputs } from "../scripture-inputs";
import { CanonHeatmap } from "./CanonHeatmap";

interface HeatmapTabProps {
  scripture: ScriptureInputs;
  onOpenBible?: () => void;
}

/** The heat map with what the window knows at the moment. */
export function HeatmapTab({ scripture, onOpenBible }: HeatmapTabProps) {
  return (
    <CanonHeatmap
      books={useStore(scripture.books)}
      citations={usePartOf(scripture.state, ({ citations }) => citations)}
      onOpenChapter={scripture.onOpenChapter}
      onOpenBible={onOpenBible}
    />
  );
}
