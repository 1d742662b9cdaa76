import { useEffect } from "react";
import { useTranslationEdition } from "../../stores/pack-changes";
import { usePartOfSettings, useSetting } from "../../stores/settings";
import type { BibleSearch } from "./bible-search";

/** Keeps the search in the translation that the person reads. */
export function useSearchedTranslation(search: BibleSearch): void {
  const isLoading = usePartOfSettings((state) => state.isLoading);
  const translationId = useSetting("defaultBibleTranslation");
  const edition = useTranslationEdition(translationId);
  useEffect(() => {
    if (!isLoading) void search.setTranslation(translationId, edition);
  }, [search, translationId, edition, isLoading]);
}
