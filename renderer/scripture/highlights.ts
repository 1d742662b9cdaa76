import type { VerseRef } from "../../shared/bible/records";
import { formatVerseSpec } from "../../shared/bible/verse-texts";
import { isRecord } from "../../shared/settings";

export type HighlightColor = "none" | "yellow" | "blue" | "pink";

/** A study's highlights by `highlightKey`. A verse without an entry has none. */
export type VerseHighlightMap = Readonly<Record<string, Exclude<HighlightColor, "none">>>;

/** Laid over a highlighted verse. */
export const HIGHLIGHT_BG: Record<HighlightColor, string> = {
  none: "transparent",
  yellow: "rgba(234, 194, 90, 0.16)",
  blue: "rgba(130, 173, 214, 0.16)",
  pink: "rgba(214, 130, 168, 0.16)",
};

/** The same colours at full strength, as of a marker's nib. */
export const HIGHLIGHT_NIB: Record<HighlightColor, string> = {
  none: "transparent",
  yellow: "#EAC25A",
  blue: "#82ADD6",
  pink: "#D682A8",
};

/** Each verse has its own entry, also one that was highlighted within a run. */
function highlightKey({ book, chapter, verse }: VerseRef): string {
  return formatVerseSpec({ book, chapter, verse });
}

/** The colour of a verse; that of a run is its first verse's. */
export function highlightOf(highlights: VerseHighlightMap, ref: VerseRef): HighlightColor {
  return highlights[highlightKey(ref)] ?? "none";
}

const COLORS = ["yellow", "blue", "pink"] as const;

/** The colour that follows, as a marker is taken up, changed and laid down. */
const NEXT_COLOR: Record<HighlightColor, HighlightColor> = {
  none: "yellow",
  yellow: "blue",
  blue: "pink",
  pink: "none",
};

/** Gives every verse of the reference the colour that follows the first one's. */
export function cycleHighlight(highlights: VerseHighlightMap, ref: VerseRef): VerseHighlightMap {
  const { verse: first = 0, endVerse: last = first } = ref;
  const color = NEXT_COLOR[highlightOf(highlights, ref)];
  const now = { ...highlights };
  for (let verse = first; verse <= last; verse++) {
    const key = highlightKey({ ...ref, verse });
    if (color === "none") delete now[key];
    else now[key] = color;
  }
  return now;
}

/** Reads what `JSON.stringify` has made of highlights. Of anything else it takes what makes sense. */
export function parseHighlights(json: string | null): VerseHighlightMap {
  let stored: unknown;
  try {
    stored = JSON.parse(json ?? "{}");
  } catch {
    return {};
  }
  if (!isRecord(stored)) return {};
  return Object.fromEntries(
    Object.entries(stored).flatMap(([key, value]) => {
      const color = COLORS.find((color) => color === value);
      return color ? [[key, color]] : [];
    }),
  );
}
