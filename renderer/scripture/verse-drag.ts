import type { PlainVerse, VerseRef } from "../../shared/bible/records";
import { formatVerseAsBlockquote, formatVerseSpec } from "../../shared/bible/verse-texts";
import styles from "./verse-drag.module.css";

/** Every drag of verses carries this type: their reference as JSON. */
const VERSE_TYPE = "application/x-quillmarsh-verse";
/** Their text as a quote, which is also the drag's plain text. */
const VERSE_QUOTE_TYPE = "application/x-quillmarsh-verse-blockquote";

/** What a drag of verses carries, by type. */
export function buildVersePayloads(
  { book, chapter, verse, endVerse }: VerseRef,
  verses: readonly Pick<PlainVerse, "text">[],
  translation: string,
): Record<string, string> {
  const ref = { book, chapter, verse, endVerse };
  const quote = formatVerseAsBlockquote(ref, verses, translation);
  return { [VERSE_TYPE]: JSON.stringify(ref), [VERSE_QUOTE_TYPE]: quote, "text/plain": quote };
}

/** Whether a drag carries verses. What they are can be read only when they are dropped. */
export function hasVerses({ types }: Pick<DataTransfer, "types">): boolean {
  return types.includes(VERSE_TYPE);
}

/** The verses in a drop; `null` when it has none, or something else in their place. */
export function readVerseRef(dropped: Pick<DataTransfer, "getData">): VerseRef | null {
  return parseVerseRef(dropped.getData(VERSE_TYPE));
}

/** Reads a reference from JSON that may come from anywhere. */
export function parseVerseRef(json: string): VerseRef | null {
  let ref: Partial<VerseRef> | null;
  try {
    ref = JSON.parse(json);
  } catch {
    return null;
  }
  const isRef = typeof ref?.book === "string" && typeof ref.chapter === "number";
  return isRef ? (ref as VerseRef) : null;
}

/** The quote in a drop of verses; empty when it has none. */
export function readVerseQuote(dropped: Pick<DataTransfer, "getData">): string {
  return dropped.getData(VERSE_QUOTE_TYPE) || dropped.getData("text/plain");
}

/** Called as the drag starts. */
export function dragVerses(
  dataTransfer: DataTransfer,
  ref: VerseRef,
  verses: readonly Pick<PlainVerse, "text">[],
  translation: string,
): void {
  dataTransfer.effectAllowed = "copyLink";
  for (const [type, data] of Object.entries(buildVersePayloads(ref, verses, translation))) {
    dataTransfer.setData(type, data);
  }

  // The browser takes its picture after this call, and only of what is in the page.
  const label = document.createElement("div");
  label.className = styles.label as string;
  label.dataset.theme = "dark";
  label.textContent = formatVerseSpec(ref);
  document.body.append(label);
  dataTransfer.setDragImage(label, 12, 12);
  requestAnimationFrame(() => label.remove());
}
