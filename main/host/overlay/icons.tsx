/*
 * Supplies the overlay's icons as inline SVG. Each exported icon passes only its path to
 * `LineIcon`, which sets size, stroke and colour for all; `PlaceIcon` picks its path by the kind
 * of place.
 */
import type { ReactNode } from "react";
import type { Place } from "../file-dialogs/records";

/** A line drawing in the colour of the text around it, in the manner of the window's icons. */
function LineIcon({ children }: { children: ReactNode }) {
  // Paths are drawn on a 24-unit grid. At the width of 16 set here they shrink to two thirds, so a
  // stroke of 1.75 comes out at about 1.17 pixels. The icon is hidden from assistive technology,
  // so a button that holds nothing else needs a label of its own.
  return (
    <svg
      aria-hidden="true"
      className="qm-icon"
      width={16}
      height={16}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.75}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {children}
    </svg>
  );
}

export function FolderIcon() {
  return (
    <LineIcon>
      <path d="M3.3 6.7a2 2 0 0 1 2-2h3.6a2 2 0 0 1 1.5.7l1.6 1.9h6.7a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H5.3a2 2 0 0 1-2-2z" />
    </LineIcon>
  );
}

/**
 * After `z` the pen is back at the starting point, 13.5 3.3, and `V9h5.8` draws the folded corner
 * from there.
 */
export function FileIcon() {
  return (
    <LineIcon>
      <path d="M13.5 3.3H6.7a2 2 0 0 0-2 2v13.4a2 2 0 0 0 2 2h10.6a2 2 0 0 0 2-2V9zV9h5.8" />
    </LineIcon>
  );
}

export function PencilIcon() {
  return (
    <LineIcon>
      <path d="m4 20 1-4.5L16.5 4a2.1 2.1 0 0 1 3 0l.5.5a2.1 2.1 0 0 1 0 3L8.5 19zM14.5 6l3.5 3.5" />
    </LineIcon>
  );
}

export function PlaceIcon({ kind }: { kind: Place["kind"] }) {
  return (
    <LineIcon>
      <path d={PLACE_LINES[kind]} />
    </LineIcon>
  );
}

/**
 * The `Record` type demands a path for every kind, so a new kind without one fails the type check.
 * `PlaceIcon` stands above this constant but reads it only when it renders.
 */
const PLACE_LINES: Record<Place["kind"], string> = {
  home: "M3.5 11.5 12 4l8.5 7.5M6 9.5V20h12V9.5M10 20v-5.5h4V20",
  documents:
    "M13.5 3.3H6.7a2 2 0 0 0-2 2v13.4a2 2 0 0 0 2 2h10.6a2 2 0 0 0 2-2V9zV9h5.8M8.5 13h7M8.5 16.5h5",
  desktop:
    "M4.5 4.5h15a1.5 1.5 0 0 1 1.5 1.5v9.5a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 15.5V6a1.5 1.5 0 0 1 1.5-1.5zM12 17v3.5M8 20.5h8",
  downloads: "M12 3.5v11.5M7 10.5l5 5 5-5M4 20.5h16",
  cloud: "M7 18.5a4.2 4.2 0 0 1-.5-8.4 5.6 5.6 0 0 1 10.8-1 4.8 4.8 0 0 1-.2 9.4z",
  disk: "M5.5 4.5h13l2.5 9v4.5a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18v-4.5zM3 13.5h18M16.5 16.5h1",
};
