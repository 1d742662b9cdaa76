/** Fetches the typefaces that no text has used yet, so that no line jumps when the first one does. */
export async function loadTypefaces(): Promise<void> {
  for (const face of document.fonts) {
    await new Promise((resolve) => requestIdleCallback(resolve));
    await face.load().catch(() => {}); // its text shows in the next typeface of the list
  }
}
