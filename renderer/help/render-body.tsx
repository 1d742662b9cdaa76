import type { ReactNode } from "react";
import { type ArticleRun, parseBody, parseRuns } from "./article-body";

/** The body of an article, in the colours of the dialog around it. */
export function renderBody(body: string): ReactNode[] {
  return parseBody(body).map((block, place) => {
    if (block.kind === "paragraph") return renderParagraph(block.text, place);
    const List = block.kind === "bullets" ? "ul" : "ol";
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the blocks of an article never change places
      <List key={place}>
        {block.items.map((item) => (
          <li key={item}>{parseRuns(item).map(drawRun)}</li>
        ))}
      </List>
    );
  });
}

function renderParagraph(text: string, place: number): ReactNode {
  return <p key={place}>{parseRuns(text).map(drawRun)}</p>;
}

function drawRun({ kind, text }: ArticleRun, place: number): ReactNode {
  if (kind === "plain") return text;
  return kind === "bold" ? <strong key={place}>{text}</strong> : <em key={place}>{text}</em>;
}
