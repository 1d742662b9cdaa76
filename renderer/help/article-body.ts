/*
 * Reads the body of a help article. Its grammar looks like those of the notes and of the change log
 * and differs from both on purpose: an item has one line, and marks don't nest.
 */

export type ArticleBlock =
  { kind: "paragraph"; text: string } | { kind: "bullets" | "numbers"; items: string[] };

export interface ArticleRun {
  kind: "plain" | "bold" | "italic";
  text: string;
}

/** An empty line ends a paragraph and a list. Indentation means nothing. */
export function parseBody(body: string): ArticleBlock[] {
  const blocks: ArticleBlock[] = [];
  /** The one that the next line may go on with. */
  let open: ArticleBlock | null = null;

  function addItem(kind: "bullets" | "numbers", item: string): void {
    if (open?.kind === kind) return void open.items.push(item);
    open = { kind, items: [item] };
    blocks.push(open);
  }
  function addLine(line: string): void {
    if (open?.kind === "paragraph") {
      open.text += ` ${line}`;
    } else {
      open = { kind: "paragraph", text: line };
      blocks.push(open);
    }
  }

  for (const line of body.split("\n").map((line) => line.trimEnd())) {
    const [, bullet, numbered] = /^\s*(?:-\s+(.*)|[0-9]+\.\s+(.*))$/.exec(line) ?? [];
    if (line === "") open = null;
    else if (bullet !== undefined) addItem("bullets", bullet);
    else if (numbered !== undefined) addItem("numbers", numbered);
    else addLine(line.trimStart());
  }
  return blocks;
}

/** Of a paragraph or an item. What follows an unclosed mark is plain to the end. */
export function parseRuns(text: string): ArticleRun[] {
  return Array.from(
    text.matchAll(/\*\*(.*?)\*\*|\*(?!\*)([^*]*)\*|[^*]+|.+/gs),
    ([plain, bold, italic]): ArticleRun => {
      if (bold !== undefined) return { kind: "bold", text: bold };
      if (italic !== undefined) return { kind: "italic", text: italic };
      return { kind: "plain", text: plain };
    },
  );
}
