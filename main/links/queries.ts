import { compareByName } from "../../shared/by-name";
import type { LinkIndex } from "../../shared/links/records";

export interface Hub {
  path: string;
  /** How many links lead from it or to it. */
  degree: number;
}

/** The files that no link connects with any other. */
export function orphansIn({ fileMeta, backlinks }: LinkIndex): string[] {
  return Array.from(fileMeta)
    .filter(
      ([path, { links }]) => !backlinks.has(path) && links.every((link) => !link.resolvedPath),
    )
    .map(([path]) => path)
    .sort();
}

/** The best connected paths first. A link from a file to itself counts at both ends. */
export function hubsIn({ fileMeta, backlinks }: LinkIndex, limit: number): Hub[] {
  const degrees = new Map(Array.from(backlinks, ([path, links]) => [path, links.length]));
  for (const [path, { links }] of fileMeta) {
    const outgoing = links.filter((link) => link.resolvedPath !== null).length;
    if (outgoing > 0) degrees.set(path, (degrees.get(path) ?? 0) + outgoing);
  }
  return Array.from(degrees, ([path, degree]) => ({ path, degree }))
    .sort((a, b) => b.degree - a.degree || compareByName(a.path, b.path))
    .slice(0, Math.max(0, limit));
}

/** The paths that are at most `depth` links away, in whichever direction the links lead. */
export function relatedTo({ fileMeta }: LinkIndex, start: string, depth: number): string[] {
  const neighbours = new Map<string, string[]>();
  const connect = (from: string, to: string) => {
    const known = neighbours.get(from);
    if (known) known.push(to);
    else neighbours.set(from, [to]);
  };
  for (const { links } of fileMeta.values()) {
    for (const { sourcePath, resolvedPath } of links) {
      if (resolvedPath === null || resolvedPath === sourcePath) continue;
      connect(sourcePath, resolvedPath);
      connect(resolvedPath, sourcePath);
    }
  }

  const reached = new Set([start]);
  let edge = [start];
  for (let hop = 1; hop <= depth && edge.length > 0; hop++) {
    edge = edge
      .flatMap((path) => neighbours.get(path) ?? [])
      .filter((path) => !reached.has(path) && reached.add(path));
  }
  reached.delete(start);
  return Array.from(reached).sort();
}

/** The notes that carry a tag in any letter case, given with or without its "#". */
export function notesByTag({ tagMap }: LinkIndex, tag: string): string[] {
  const name = tag.replace(/^#/, "").toLowerCase();
  const paths = Array.from(tagMap).flatMap(([other, paths]) =>
    other.toLowerCase() === name ? paths : [],
  );
  return Array.from(new Set(paths)).sort();
}

export function tagsIn({ tagMap }: LinkIndex): string[] {
  return Array.from(tagMap.keys()).sort();
}
