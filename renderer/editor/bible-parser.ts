import { type BibleRefParser, createBibleRefParser } from "../../shared/bible/references";
import { api } from "../api";
import type { Holder } from "./holder";

const holder: { current: BibleRefParser | null } = { current: null };

/** The reader of Bible references, for all editors of the window; `null` until the books are there. */
export const bibleParser: Holder<BibleRefParser | null> = holder;

/** Fetches the books, unless they are there. Resolves with whether that made a difference. */
export async function loadBibleParser(): Promise<boolean> {
  if (holder.current) return false;
  try {
    holder.current = createBibleRefParser(await api.bible.listBooks());
    return true;
  } catch {
    return false; // the note reads well without marks
  }
}
