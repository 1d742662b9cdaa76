import type { NoteIndex } from "../../shared/links/note-index";
import type { Place } from "./places";

/** Where a study keeps its notes on places. */
export const PLACE_NOTES_FOLDER = "locations";

/** The note on a place, from the study's root. */
export function placeNotePath({ name }: Pick<Place, "name">): string {
  return `${PLACE_NOTES_FOLDER}/${name}.md`;
}

/** The text of a new note on a place. */
export function buildPlaceSeed({ id, lat, lng, blurb }: Place): string {
  const lines = ["---", `place: ${id}`, `lat: ${lat}`, `lng: ${lng}`, "---", ""];
  return [...lines, `_${blurb}_`, ""].join("\n");
}

/** The ids of the places that have a note. */
export function findPlacesWithNotes(
  places: readonly Place[],
  noteIndex: Pick<NoteIndex, "byRelativePath"> | null,
): ReadonlySet<string> {
  const noted = places.filter((place) => noteIndex?.byRelativePath.has(placeNotePath(place)));
  return new Set(noted.map(({ id }) => id));
}
