/** Fetches the typefaces that no text has used yet, so that no line jumps when the first one does. */
export async function loadTypefaces(): Promise<void> {
  // Those of a note go first, and at once: a study may be opened as soon as the window shows.
  const ofNotes = ["400", "600"].map((weight) => document.fonts.load(`${weight} 1em Inter`));
  await Promise.allSettled(ofNotes);
  await new Promise((resolve) => requestIdleCallback(resolve));
  // All at once, as the whole page is laid out anew for each that comes alone. The text of one that
  // can't be loaded shows in the next typeface of the list.
  await Promise.allSettled(Array.from(document.fonts, (face) => face.load()));
}
