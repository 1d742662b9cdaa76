const LONGEST_QUOTE = 80;

/** For messages that quote what came from elsewhere: such a text may be as long as a book. */
export function shorten(text: string): string {
  return text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE)}…` : text;
}
