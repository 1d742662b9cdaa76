/** What a text writes with hyphens, such as "Beth-el", and the one word that people may look for. */
interface HyphenedName {
  written: string;
  joined: string;
}

/** The names of a text, and those within them: "Beth-lehem-judah" holds "Beth-lehem" too. */
export function* listHyphenedNames(text: string): Generator<HyphenedName> {
  if (!text.includes("-")) return; // as nearly all verses
  for (const name of text.match(/\p{L}+(?:-\p{L}+)+/gu) ?? []) {
    const parts = name.split("-");
    for (let start = 0; start < parts.length; start++) {
      for (let end = start + 2; end <= parts.length; end++) {
        const run = parts.slice(start, end);
        yield { written: run.join("-"), joined: run.join("") };
      }
    }
  }
}

/** The text with each of its names in one word. */
export function joinHyphenedNames(text: string): string {
  if (!text.includes("-")) return text;
  return text.replace(/(?<=\p{L})-(?=\p{L})/gu, "");
}
