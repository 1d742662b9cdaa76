import type { NotesThere, NoteThere } from "./reconcile";

/** The events of this machine's own changes, which the service sends back to it, too. */
export class Echoes {
  /** By note, how many are still to come. */
  #counts = new Map<string, number>();

  /** The same notes, with the echo of each change expected that the service takes. */
  expectFrom(there: NotesThere): NotesThere {
    const send = async (path: string, text: string | null, request: () => Promise<NoteThere>) => {
      this.#count(path, 1); // first, as the event may come before the answer
      let isTaken = false;
      try {
        const answer = await request();
        isTaken = answer.text === text;
        return answer;
      } finally {
        if (!isTaken) this.#count(path, -1);
      }
    };
    return {
      ...there,
      push: (path, note, base) => send(path, note.text, () => there.push(path, note, base)),
      delete: (path, base) => send(path, null, () => there.delete(path, base)),
    };
  }

  /** Takes an event about a note. Answers whether it was an echo. */
  take(path: string): boolean {
    return this.#count(path, -1);
  }

  /** What was sent until now has gone another way. */
  forget(): void {
    this.#counts.clear();
  }

  /** Answers whether there was one to expect. */
  #count(path: string, change: 1 | -1): boolean {
    const count = this.#counts.get(path) ?? 0;
    if (count + change > 0) this.#counts.set(path, count + change);
    else this.#counts.delete(path);
    return count > 0;
  }
}
