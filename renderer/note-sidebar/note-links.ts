import type { LinkRef } from "../../shared/links/records";

/** The links that share a path. */
export type LinkGroup = [path: string, links: LinkRef[]];

/** Parts links by the file that they lead to from those that lead nowhere yet. */
export function groupLinks(links: readonly LinkRef[]): {
  resolved: LinkGroup[];
  unresolved: LinkRef[];
} {
  return {
    resolved: groupByPath(links, "resolvedPath"),
    unresolved: links.filter(({ resolvedPath }) => resolvedPath === null),
  };
}

/** Groups links in the order in which each path appears first. Links without a path are left out. */
export function groupByPath(
  links: readonly LinkRef[],
  pathOf: "sourcePath" | "resolvedPath",
): LinkGroup[] {
  const groups = new Map<string, LinkRef[]>();
  for (const link of links) {
    const path = link[pathOf];
    if (path === null) continue;
    const group = groups.get(path);
    if (group) group.push(link);
    else groups.set(path, [link]);
  }
  return Array.from(groups);
}
