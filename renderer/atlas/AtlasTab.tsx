import { useMemo } from "react";
import type { NoteIndex } from "../../shared/links/note-index";
import { type Store, usePartOf } from "../stores/store";
import { MapsPane } from "./MapsPane";
import { findPlacesWithNotes } from "./place-notes";
import { PLACES, type Place } from "./places";

/** What the window gives to the atlas, the same for as long as it lives. */
export interface AtlasInputs {
  studyNotes: Store<{ noteIndex: NoteIndex | null }>;
  /** Opens the note on a place, which is made when there is none. */
  onOpenPlace: (place: Place) => void;
}

/** The atlas of the open study. */
export function AtlasTab({ studyNotes, onOpenPlace }: AtlasInputs) {
  const noteIndex = usePartOf(studyNotes, (state) => state.noteIndex);
  const placesWithNotes = useMemo(() => findPlacesWithNotes(PLACES, noteIndex), [noteIndex]);
  return <MapsPane onOpenPlace={onOpenPlace} placesWithNotes={placesWithNotes} />;
}
