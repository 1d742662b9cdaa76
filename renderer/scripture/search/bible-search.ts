import type { BibleBook, PlainVerse } from "../../../shared/bible/records";
import type { Api } from "../../../shared/bridge-contract";
import { Store } from "../../stores/store";
import { type BibleSearchIndex, buildBibleSearchIndex } from "./search-index";

/**
 * The index of the chosen translation; `null` while it is built. It needs the book table and the
 * choice, and begins anew when either changes.
 */
export class BibleSearch extends Store<BibleSearchIndex | null> {
  #backEnd: Pick<Api["bible"], "getAllVerses">;
  #books: readonly BibleBook[] = [];
  #translationId: string | null = null;
  #edition = 0;
  #building = new AbortController();

  constructor(backEnd: Pick<Api["bible"], "getAllVerses">) {
    super(null);
    this.#backEnd = backEnd;
  }

  /** The back end answers nothing else while it reads all verses: call this when no one waits for it. */
  setBooks(books: readonly BibleBook[]): Promise<void> {
    this.#books = books;
    return this.#build();
  }

  /** A translation that has been installed anew is another edition of itself. */
  async setTranslation(id: string, edition = 0): Promise<void> {
    if (id === this.#translationId && edition === this.#edition) return;
    this.#translationId = id;
    this.#edition = edition;
    await this.#build();
  }

  async #build(): Promise<void> {
    this.#building.abort();
    this.#building = new AbortController();
    this.setState(null);
    const { signal } = this.#building;
    if (this.#books.length === 0 || this.#translationId === null) return;
    try {
      const verses: PlainVerse[] = [];
      for (const { name } of this.#books) {
        verses.push(...(await this.#backEnd.getAllVerses(this.#translationId, name)));
        signal.throwIfAborted();
      }
      const index = await buildBibleSearchIndex(verses, this.#books, signal);
      if (!signal.aborted) this.setState(index);
    } catch (error) {
      if (!signal.aborted) console.error("[App.build-scripture-index]", error);
    }
  }
}
