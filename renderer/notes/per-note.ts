/**
 * What each note says of one kind, such as the topics it declares, kept beside the text it was read
 * from: an edit or a save has one note read again, not the whole study.
 */
export class PerNote<Fact> {
  #read: (text: string) => Fact | null;
  #texts = new Map<string, string>();
  #current = new Map<string, Fact>();
  #facts: ReadonlyMap<string, Fact> | null = null;

  /** `read` gives `null` for a note that says nothing of the kind. */
  constructor(read: (text: string) => Fact | null) {
    this.#read = read;
  }

  /** Takes a note's text as it stands now, or `null` when the note has gone. */
  setText(path: string, text: string | null): void {
    if (text === (this.#texts.get(path) ?? null)) return;
    if (text === null) this.#texts.delete(path);
    else this.#texts.set(path, text);

    const fact = text === null ? null : this.#read(text);
    const before = this.#current.get(path) ?? null;
    if (JSON.stringify(fact) === JSON.stringify(before)) return;
    if (fact === null) this.#current.delete(path);
    else this.#current.set(path, fact);
    this.#facts = null;
  }

  /** By path. The very same map comes back for as long as no note says anything else. */
  get facts(): ReadonlyMap<string, Fact> {
    this.#facts ??= new Map(this.#current);
    return this.#facts;
  }
}
