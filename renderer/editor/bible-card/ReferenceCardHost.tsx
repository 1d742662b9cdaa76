import { useStore } from "../../stores/store";
import { BibleRefPopover } from "./BibleRefPopover";
import type { ReferenceCard } from "./reference-card";

/** Draws an editor's card, which changes without drawing the editor anew. */
export function ReferenceCardHost({ card }: { card: ReferenceCard }) {
  const open = useStore(card);
  return (
    <BibleRefPopover
      anchor={open?.anchor ?? null}
      verses={open?.verses ?? null}
      translationId={open?.translationId ?? ""}
      onTranslationChange={card.changeTranslation}
      onMouseEnter={card.stay}
      onMouseLeave={card.leave}
      onClose={card.close}
      onInsert={card.insert}
      onInsertStrong={card.insertWord}
    />
  );
}
