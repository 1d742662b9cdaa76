import { useMemo } from "react";
import { useSetting } from "../stores/settings";
import { makeExclusion, type PathTest } from "./excluded-files";
import { useSettledQuery } from "./useSettledQuery";

/** Tells the files that the person has excluded from lists; `null` when there are none. */
export function useExclusion(studyPath: string): PathTest | null {
  const patterns = useSettledQuery(useSetting("excludedPaths"));
  return useMemo(() => makeExclusion(patterns, studyPath), [patterns, studyPath]);
}
