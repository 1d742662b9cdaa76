import type { VerseRef } from "../../shared/bible/records";
import { formatVerseSpec } from "../../shared/bible/verse-texts";
import { basename, stripDisplayExt } from "../../shared/paths";
import { OUTSIDE_ADDRESS_RE } from "../reading/page-blocks";
import { parseVerseRef } from "../scripture/verse-drag";
import { NOTE_LINK_SCHEME, noteLink } from "./note-link";

/** What an element carries that the program has made. The link index reads the first two. */
export type CanvasCardData =
  | { kind: "note-card"; notePath: string }
  | { kind: "verse-card"; ref: VerseRef }
  | { kind: "vault-image"; relPath: string };

const VERSE_LINK_SCHEME = "quillmarsh-verse:";

const CARD_STYLE = {
  type: "rectangle",
  strokeColor: "#1e1e1e",
  strokeWidth: 1,
  fillStyle: "solid",
  roughness: 0,
  roundness: { type: 3, value: 12 }, // the usual 32 px would cut into the first letter
} as const;

/** A note card as the whiteboard's builder takes it, still without a place. */
export function describeNoteCard(notePath: string) {
  const customData: CanvasCardData = { kind: "note-card", notePath };
  return {
    ...CARD_STYLE,
    width: 240,
    height: 100,
    backgroundColor: "#f3eee3",
    link: noteLink(notePath),
    customData,
    label: {
      text: stripDisplayExt(basename(notePath)) || "Untitled",
      fontSize: 18,
      textAlign: "center",
      verticalAlign: "middle",
    },
  } as const;
}

/** The same for a passage, with its text when it is known. */
export function describeVerseCard(ref: VerseRef, verseText: string | null) {
  const customData: CanvasCardData = { kind: "verse-card", ref };
  const text = cleanVerseText(verseText);
  return {
    ...CARD_STYLE,
    width: 320,
    height: 180,
    backgroundColor: "#efe4c8",
    link: VERSE_LINK_SCHEME + encodeURIComponent(JSON.stringify(ref)),
    customData,
    label: {
      text: [formatVerseSpec(ref), ...(text === null ? [] : ["", text])].join("\n"),
      fontSize: 14,
      textAlign: "left",
      verticalAlign: "top",
    },
  } as const;
}

/** A quotation as one run of words, without a last line that stands in parentheses. */
export function cleanVerseText(text: string | null): string | null {
  const lines = (text ?? "")
    .split(/\r?\n/)
    .map((line) => line.replace(/^>\s?/, "").trim())
    .filter((line) => line !== "");
  while (/^\(.+\)$/.test(lines.at(-1) ?? "")) lines.pop();
  return lines.join(" ").trim() || null;
}

/** What a card or another link on a canvas leads to. */
export type LinkTarget =
  | { kind: "note"; path: string }
  | { kind: "verse"; ref: VerseRef }
  | { kind: "address"; url: string };

/** `null` for what makes no sense, or mustn't be opened. */
export function readLink(link: string | null): LinkTarget | null {
  if (link === null) return null;
  if (link.startsWith(NOTE_LINK_SCHEME)) {
    const path = decode(link.slice(NOTE_LINK_SCHEME.length));
    return path ? { kind: "note", path } : null;
  }
  if (link.startsWith(VERSE_LINK_SCHEME)) {
    const ref = parseVerseRef(decode(link.slice(VERSE_LINK_SCHEME.length)) ?? "");
    return ref && { kind: "verse", ref };
  }
  return OUTSIDE_ADDRESS_RE.test(link) ? { kind: "address", url: link } : null;
}

/** `null` for broken percent escapes. */
function decode(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
