/** Copied at each change, in some microseconds. */
const MOST_NEWEST = 64;
/** Copied when those are full. All entries are only when these are: 20,000 take some milliseconds. */
const MOST_CHANGES = 2048;

/**
 * A map that stays as it is. `with` makes another one, which shares what is unchanged: nobody copies
 * thousands of notes because one was saved.
 */
export class LastingMap<Value extends object> implements ReadonlyMap<string, Value> {
  /** Shared by many maps. */
  #base: ReadonlyMap<string, Value>;
  /** What is otherwise than in the base; `null` for what has gone. */
  #changes: ReadonlyMap<string, Value | null> = new Map();
  /** What is otherwise than in both. */
  #newest: ReadonlyMap<string, Value | null> = new Map();
  /** What the base was made from: maps of both are then compared without looking at all entries. */
  #origin: { base: ReadonlyMap<string, Value>; changedKeys: Iterable<string> } | null = null;

  constructor(entries: Iterable<readonly [string, Value]> = []) {
    this.#base = new Map(entries);
  }

  /** The map with other values, and without those that are now `null`. New keys come last. */
  with(values: Iterable<readonly [string, Value | null]>): LastingMap<Value> {
    const newest = new Map(this.#newest);
    let hasChanged = false;
    for (const [key, value] of values) {
      if (value === (this.get(key) ?? null)) continue;
      newest.set(key, value);
      hasChanged = true;
    }
    if (!hasChanged) return this;
    const map = new LastingMap<Value>();
    map.#base = this.#base;
    map.#changes = this.#changes;
    map.#newest = newest;
    map.#origin = this.#origin;
    if (newest.size > MOST_NEWEST) map.#foldIn();
    return map;
  }

  #foldIn(): void {
    const changes = new Map(this.#changes);
    for (const [key, value] of this.#newest) changes.set(key, value);
    this.#changes = changes;
    this.#newest = new Map();
    if (changes.size <= MOST_CHANGES) return;

    const base = new Map(this.#base);
    for (const [key, value] of changes) {
      if (value) base.set(key, value);
      else base.delete(key);
    }
    this.#origin = { base: this.#base, changedKeys: Array.from(changes.keys()) };
    this.#base = base;
    this.#changes = new Map();
  }

  /** The keys that have another value in an earlier map, or are in one of them alone. */
  keysUnlike(earlier: LastingMap<Value>): string[] {
    if (earlier.#isEmpty()) return Array.from(this.keys());
    const keys = new Set([...this.#newest.keys(), ...earlier.#newest.keys()]);
    if (this.#changes !== earlier.#changes) {
      for (const key of [...this.#changes.keys(), ...earlier.#changes.keys()]) keys.add(key);
    }
    if (this.#base !== earlier.#base) {
      const isNear = this.#origin?.base === earlier.#base;
      const others = isNear ? this.#origin?.changedKeys : [...this.keys(), ...earlier.keys()];
      for (const key of others ?? []) keys.add(key);
    }
    return Array.from(keys).filter((key) => this.get(key) !== earlier.get(key));
  }

  #isEmpty(): boolean {
    return this.#base.size + this.#changes.size + this.#newest.size === 0;
  }

  get(key: string): Value | undefined {
    const change = this.#findChange(key);
    return change === undefined ? this.#base.get(key) : (change ?? undefined);
  }

  #findChange(key: string): Value | null | undefined {
    const newest = this.#newest.get(key);
    return newest === undefined ? this.#changes.get(key) : newest;
  }

  has(key: string): boolean {
    return this.get(key) !== undefined;
  }

  /** Counts the entries. */
  get size(): number {
    return Array.from(this).length;
  }

  // A map that has just been made has no changes to look for at each of its thousands of keys.
  entries(): MapIterator<[string, Value]> {
    const hasChanges = this.#changes.size + this.#newest.size > 0;
    return hasChanges ? this.#mixEntries() : this.#base.entries();
  }

  *#mixEntries(): MapIterator<[string, Value]> {
    for (const [key, before] of this.#base) {
      const value = this.#findChange(key);
      if (value !== null) yield [key, value ?? before];
    }
    for (const key of new Set([...this.#changes.keys(), ...this.#newest.keys()])) {
      const value = this.#findChange(key);
      if (value && !this.#base.has(key)) yield [key, value];
    }
  }

  *keys(): MapIterator<string> {
    for (const [key] of this.entries()) yield key;
  }

  *values(): MapIterator<Value> {
    for (const [, value] of this.entries()) yield value;
  }

  [Symbol.iterator](): MapIterator<[string, Value]> {
    return this.entries();
  }

  forEach(visit: (value: Value, key: string, map: ReadonlyMap<string, Value>) => void): void {
    for (const [key, value] of this) visit(value, key, this);
  }
}
