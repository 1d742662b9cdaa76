export const NOTE_LINK_SCHEME = "quillmarsh-note:";

/** Where a note card leads. */
export function noteLink(notePath: string): string {
  return NOTE_LINK_SCHEME + encodeURIComponent(notePath);
}
