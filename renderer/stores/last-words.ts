/**
 * Runs a callback when the page is about to go, to send what isn't stored yet. Only what it sends
 * before it returns is sure to arrive, and it may run twice: `isGoing` is false as long as the person may
 * still choose to stay. Returns the way to end it.
 */
export function onLastWords(callback: (isGoing: boolean) => void): () => void {
  // Closed through the browser's own interface, a page hears nothing: then the bridge tells it.
  const events = ["pagehide", "quillmarsh:leaving"];
  const run = (event: Event) => {
    callback(event.type === "pagehide" || (event as CustomEvent<boolean>).detail);
  };
  for (const event of events) window.addEventListener(event, run);
  return () => {
    for (const event of events) window.removeEventListener(event, run);
  };
}

/** Takes what is half typed in a field, such as a tag or a note's title, as if the person had left it. */
export function leaveField(): void {
  const field = document.activeElement;
  if (!isField(field)) return;
  const comeBack = bookmarkField(field);
  field.blur();
  comeBack(); // the person may choose to stay
}

/**
 * Returns the way back to what has the focus now. A field that was emptied for another text may show its
 * old one again: that is typed over then.
 */
export function bookmarkField(place: HTMLElement): () => void {
  const wasEmpty = isField(place) && place.value === "";
  return () => {
    place.focus({ preventScroll: true });
    if (wasEmpty && place.value !== "") place.select();
  };
}

function isField(place: Element | null): place is HTMLInputElement | HTMLTextAreaElement {
  return place instanceof HTMLInputElement || place instanceof HTMLTextAreaElement;
}
