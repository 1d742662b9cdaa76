import { compareVersion } from "../../shared/versions";

/*
 * Reads the program's own change log. Its grammar looks like that of the notes and differs from it on
 * purpose: marks don't nest, and an indented line goes on with the item above it.
 */

interface ChangelogSection {
  version: string;
  body: string;
}

export type ChangelogBlock =
  { kind: "subhead" | "paragraph"; text: string } | { kind: "bullets"; items: string[] };

export type InlinePiece =
  | { kind: "plain" | "code" | "strong" | "emphasis"; text: string }
  | { kind: "link"; text: string; address: string };

/** One section for each heading that names a version, in the order of the file. */
export function parseSections(changelog: string): ChangelogSection[] {
  const sections: { version: string; lines: string[] }[] = [];
  for (const line of changelog.split("\n")) {
    const version = /^##\s+(\S+)/.exec(line)?.[1];
    if (version === undefined) sections.at(-1)?.lines.push(line);
    else sections.push({ version, lines: [] });
  }
  return sections.map(({ version, lines }) => ({ version, body: lines.join("\n") }));
}

/** The sections that came after one version, up to another. */
export function selectSections(
  sections: ChangelogSection[],
  sinceVersion: string,
  currentVersion: string,
): ChangelogSection[] {
  return sections.filter(
    ({ version }) =>
      compareVersion(version, currentVersion) <= 0 && compareVersion(version, sinceVersion) > 0,
  );
}

export function parseBlocks(body: string): ChangelogBlock[] {
  const blocks: ChangelogBlock[] = [];
  /** What the next line may go on with. */
  let open: ChangelogBlock | undefined;
  const begin = (block: ChangelogBlock) => {
    blocks.push(block);
    open = block;
  };
  for (const rawLine of body.split("\n")) {
    const line = rawLine.trimEnd();
    const bullets = open?.kind === "bullets" ? open.items : null;
    if (line.startsWith("### ")) {
      begin({ kind: "subhead", text: line.slice(4) });
    } else if (line.startsWith("- ")) {
      if (bullets) bullets.push(line.slice(2));
      else begin({ kind: "bullets", items: [line.slice(2)] });
    } else if (bullets && /^\s+\S/.test(line)) {
      bullets.push(`${bullets.pop()} ${line.trim()}`);
    } else if (line === "") {
      open = undefined;
    } else if (open?.kind === "paragraph") {
      open.text += ` ${line}`;
    } else {
      begin({ kind: "paragraph", text: line });
    }
  }
  return blocks;
}

// Where two marks begin at the same place, the earlier one here wins.
const MARK_RE = /`([^`]+)`|\*\*([^*]+)\*\*|(?<!\*)\*([^*\n]+)\*(?!\*)|\[([^\]]+)\]\(([^)]+)\)/g;

/** The text in pieces; what stands inside a mark is not searched again. */
export function parseInline(text: string): InlinePiece[] {
  const pieces: InlinePiece[] = [];
  let end = 0;
  for (const match of text.matchAll(MARK_RE)) {
    if (match.index > end) pieces.push({ kind: "plain", text: text.slice(end, match.index) });
    end = match.index + match[0].length;
    const [, code, strong, emphasis, link, address = ""] = match;
    if (code !== undefined) pieces.push({ kind: "code", text: code });
    else if (strong !== undefined) pieces.push({ kind: "strong", text: strong });
    else if (emphasis !== undefined) pieces.push({ kind: "emphasis", text: emphasis });
    else if (link !== undefined) pieces.push({ kind: "link", text: link, address });
  }
  if (end < text.length) pieces.push({ kind: "plain", text: text.slice(end) });
  return pieces;
}
