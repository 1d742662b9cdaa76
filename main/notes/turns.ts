import { dirname, resolve } from "node:path";

/**
 * What a new turn has to wait for at one path. It is enough to know the last turn on the very path,
 * as that one waits for all before it.
 */
interface Place {
  last: Promise<void> | null;
  /** Since then, on something below the path. */
  below: Set<Promise<void>>;
}

const places = new Map<string, Place>();
const unfinished = new Set<Promise<void>>();

/**
 * Runs a step on notes or folders when everything asked before it on the same paths has ended. A
 * folder's turn waits for all below it, and what comes later below it waits for the folder. Every
 * read, write, move and deletion of a note goes this way, so that no text is mixed or cut short.
 *
 * A step must not wait for another turn: that one may be waiting for this step.
 */
export async function inTurn<Result>(
  paths: string | string[],
  step: () => Result | Promise<Result>,
): Promise<Result> {
  let end = () => {};
  const turn = new Promise<void>((resolve) => {
    end = resolve;
  });
  const ways = [paths].flat().map(wayUp);
  const earlier = ways.flatMap(([path = "", ...folders]) => [
    ...(places.get(path)?.below ?? []),
    ...[path, ...folders].flatMap((place) => places.get(place)?.last ?? []),
  ]);
  for (const [path = "", ...folders] of ways) {
    places.set(path, { last: turn, below: new Set() });
    for (const folder of folders) providePlace(folder).below.add(turn);
  }
  unfinished.add(turn);
  try {
    await Promise.all(earlier);
    return await step();
  } finally {
    for (const path of ways.flat()) leavePlace(path, turn);
    unfinished.delete(turn);
    end();
  }
}

/** Resolves once every turn has ended, those included that are asked for meanwhile. */
export async function turnsSettled(): Promise<void> {
  while (unfinished.size > 0) await Promise.all(unfinished);
}

/**
 * A path and all folders above it. In lower case, as many disks take "Note.md" and "note.md" for one
 * file; where they are two, one waits for the other without need.
 */
function wayUp(path: string): string[] {
  const way = [resolve(path).toLowerCase()];
  for (;;) {
    const last = way.at(-1) as string;
    const folder = dirname(last);
    if (folder === last) return way;
    way.push(folder);
  }
}

function providePlace(path: string): Place {
  const place = places.get(path) ?? { last: null, below: new Set() };
  places.set(path, place);
  return place;
}

function leavePlace(path: string, turn: Promise<void>): void {
  const place = places.get(path);
  if (!place) return;
  if (place.last === turn) place.last = null;
  place.below.delete(turn);
  if (place.last === null && place.below.size === 0) places.delete(path);
}
