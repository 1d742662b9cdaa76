/** Fetches the typefaces that no text has used yet, so that no line jumps when the first one does. */
export async function loadTypefaces(): Promise<void> {
  // Those of a note go first, and at once: a study may be opened as soon as the window shows.
  const ofNotes = ["400", "600"].map((weight) => document.fonts.load(`${weight} 1em Inter`));
  await Promise.allSettled(ofNotes);
  for (const face of document.fonts) {
    await new Promise((resolve) => requestIdleCallback(resolve));
    await face.load().catch(() => {}); // its text shows in the next typeface of the list
  }
}
