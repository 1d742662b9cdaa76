/*
 * Asks the host once for its list of places and shows each as a button that passes its path to
 * `onGo`; the one whose path equals `current` is marked.
 */
import { useEffect, useState } from "react";
import type { Place } from "../file-dialogs/records";
import { PlaceIcon } from "./icons";
import styles from "./Places.module.css";
import type { Ask } from "./useFolder";

interface PlacesProps {
  ask: Ask;
  current: string;
  onGo: (path: string) => void;
}

/** The folders that are one click away. */
export function Places({ ask, current, onGo }: PlacesProps) {
  const [places, setPlaces] = useState<Place[]>([]);
  // The list is empty until the answer comes. `ask` has to keep its identity between renders, or
  // each new one would send the question again.
  useEffect(() => {
    void ask("listPlaces").then(setPlaces);
  }, [ask]);

  return (
    <nav className={styles.places} aria-label="Places">
      {places.map(({ kind, name, path }) => (
        <button
          key={path}
          type="button"
          className={`qm-menu-row ${styles.place}`}
          title={path}
          aria-current={path === current ? "location" : undefined}
          onClick={() => onGo(path)}
        >
          <PlaceIcon kind={kind} />
          <span>{name}</span>
        </button>
      ))}
    </nav>
  );
}
