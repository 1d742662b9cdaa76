/** So many changes are copied in some microseconds, and 20,000 entries in some milliseconds. */
const MOST_CHANGES = 512;

/**
 * A map that stays as it is. `with` makes another one, which shares what is unchanged: nobody copies
 * thousands of notes because one was saved.
 */
export class LastingMap<Value extends object> implements ReadonlyMap<string, Value> {
  /** Shared by many maps. */
  #base: ReadonlyMap<string, Value>;
  /** What is otherwise than in the base; `null` for what has gone. */
  #changes: ReadonlyMap<string, Value | null> = new Map();

  constructor(entries: Iterable<readonly [string, Value]> = []) {
    this.#base = new Map(entries);
  }

  /** The map with other values, and without those that are now `null`. New keys come last. */
  with(values: Iterable<readonly [string, Value | null]>): LastingMap<Value> {
    const changes = new Map(this.#changes);
    let hasChanged = false;
    for (const [key, value] of values) {
      if (value === (this.get(key) ?? null)) continue;
      changes.set(key, value);
      hasChanged = true;
    }
    if (!hasChanged) return this;
    const map = new LastingMap<Value>();
    map.#base = this.#base;
    map.#changes = changes;
    return changes.size > MOST_CHANGES ? new LastingMap(map) : map;
  }

  /** The keys that have another value in an earlier map, or are in one of them alone. */
  keysUnlike(earlier: LastingMap<Value>): string[] {
    const keys =
      this.#base === earlier.#base
        ? new Set([...this.#changes.keys(), ...earlier.#changes.keys()])
        : new Set([...this.keys(), ...earlier.keys()]);
    return Array.from(keys).filter((key) => this.get(key) !== earlier.get(key));
  }

  get(key: string): Value | undefined {
    const change = this.#changes.get(key);
    return change === undefined ? this.#base.get(key) : (change ?? undefined);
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
    return this.#changes.size > 0 ? this.#mixEntries() : this.#base.entries();
  }

  *#mixEntries(): MapIterator<[string, Value]> {
    for (const [key, before] of this.#base) {
      const value = this.#changes.get(key);
      if (value !== null) yield [key, value ?? before];
    }
    for (const [key, value] of this.#changes) {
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
