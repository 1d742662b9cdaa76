/** Windows programs begin many files with it. It stays in the file, and nobody else need know of it. */
const BYTE_ORDER_MARK = "\uFEFF";

/** The text of a note whose file says `content`. */
export function withoutMark(content: string): string {
  return content.startsWith(BYTE_ORDER_MARK) ? content.slice(1) : content;
}

/** What a file is to say that said `content` and gets a new text: the mark is there if it was. */
export function withMarkOf(content: string, text: string): string {
  return (content.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : "") + withoutMark(text);
}
