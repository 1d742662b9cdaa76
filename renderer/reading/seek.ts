/**
 * Finds the next place where a pattern begins, the text's end when there is none. Asked for places
 * further and further on, it reads the text only once, however often it is asked.
 */
export function makeSeeker(text: string, pattern: RegExp): (from: number) => number {
  const search = new RegExp(pattern, "g");
  let found = -1;
  return (from) => {
    if (found < from) {
      search.lastIndex = from;
      found = search.exec(text)?.index ?? text.length;
    }
    return found;
  };
}
