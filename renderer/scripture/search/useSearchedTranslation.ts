import { useEffect } from "react";
import { useSettings } from "../../stores/settings";
import type { BibleSearch } from "./bible-search";

/** Has the search follow the translation that the person reads. */
export function useSearchedTranslation(search: BibleSearch): void {
  const { settings, isLoading } = useSettings();
  const { defaultBibleTranslation } = settings;
  useEffect(() => {
    if (!isLoading) void search.setTranslation(defaultBibleTranslation);
  }, [search, defaultBibleTranslation, isLoading]);
}
