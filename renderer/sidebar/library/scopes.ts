import { compareByName } from "../../../shared/by-name";
import { isWithin } from "../../../shared/paths";
import type { StudyTreeNode } from "../../../shared/study";

/** A part of the Library that a search can be limited to: a folder that holds notes itself. */
export interface ResourceScope {
  path: string;
  label: string;
}

/** By name. A folder within a scope is no scope of its own. */
export function collectResourceScopes(libraryRoot: StudyTreeNode | null): ResourceScope[] {
  return (libraryRoot ? findScopes(libraryRoot) : []).sort((a, b) =>
    compareByName(a.label, b.label),
  );
}

function findScopes({ path, name, children = [] }: StudyTreeNode): ResourceScope[] {
  if (children.some(isMdFile)) return [{ path, label: name }];
  return sortEntries(children.filter(({ kind }) => kind === "dir")).flatMap(findScopes);
}

/** Not ".markdown": packs don't use it. */
function isMdFile({ kind, name }: StudyTreeNode): boolean {
  return kind === "file" && name.toLowerCase().endsWith(".md");
}

export function pathInScope(path: string, scopePath: string): boolean {
  return isWithin(scopePath, path);
}

/**
 * What stays selected when the scopes have changed: a new one isn't, while others are. Nothing
 * selected means all of them. The same set comes back where it stays as it is.
 */
export function keepSelection(
  selected: ReadonlySet<string>,
  scopes: readonly ResourceScope[],
): ReadonlySet<string> {
  const paths = scopes.map(({ path }) => path);
  const kept = paths.filter((path) => selected.has(path));
  const wanted = kept.length > 0 ? kept : paths;
  return wanted.length === selected.size && kept.length === wanted.length
    ? selected
    : new Set(wanted);
}

/** The selection after a click on a scope. The last one stays on. */
export function toggleScope(selected: ReadonlySet<string>, path: string): ReadonlySet<string> {
  const toggled = new Set(selected);
  if (!toggled.delete(path)) toggled.add(path);
  return toggled.size > 0 ? toggled : selected;
}

/** Folders first, each kind by name. */
export function sortEntries(entries: readonly StudyTreeNode[]): StudyTreeNode[] {
  const rank = ({ kind }: StudyTreeNode) => (kind === "dir" ? 0 : 1);
  return entries.toSorted((a, b) => rank(a) - rank(b) || compareByName(a.name, b.name));
}
