import type { BibleBook } from "../../shared/bible/records";
import type { LastingLinkIndex } from "../../shared/links/records";
import type { InlineRefMap } from "../notes/inline-refs";
import { Store } from "../stores/store";
import type { ScriptureState } from "./scripture-inputs";
import { CitationKeeper } from "./verse-citations";

const NOTHING: ScriptureState = {
  citations: null,
  highlights: {},
  activeTopicVerses: new Set(),
  bibleSearchIndex: null,
  searchQueries: new Map(),
  insertTargetLabels: new Map(),
};

/** What the window's Scripture tabs share, kept current for as long as the window lives. */
export class Scripture extends Store<ScriptureState> {
  #keeper: CitationKeeper | null = null;
  #books: readonly BibleBook[] = [];
  #counting = new AbortController();

  constructor() {
    super(NOTHING);
  }

  /** What stays the same has no tab drawn anew. */
  update(changes: Partial<ScriptureState>): void {
    const before = this.getState();
    const now = { ...before, ...changes };
    const keys = Object.keys(changes) as (keyof ScriptureState)[];
    if (keys.some((key) => now[key] !== before[key])) this.setState(now);
  }

  /** Takes what the study's notes say now; `null` until they are read, and when it is closed. */
  async setNotes(
    linkIndex: Pick<LastingLinkIndex, "fileMeta"> | null,
    inlineRefs: InlineRefMap | null,
    books: readonly BibleBook[],
  ): Promise<void> {
    this.#counting.abort(); // this one goes on where it stops
    this.#counting = new AbortController();
    const { signal } = this.#counting;
    if (!linkIndex || !inlineRefs || books !== this.#books) {
      this.#keeper = null;
      this.update({ citations: null });
    }
    this.#books = books;
    if (!linkIndex || !inlineRefs || books.length === 0) return;
    this.#keeper ??= new CitationKeeper(books);
    try {
      const citations = await this.#keeper.update(linkIndex, inlineRefs, signal);
      this.update({ citations });
    } catch (error) {
      if (!signal.aborted) throw error;
    }
  }
}
