import { nameKey } from "../../shared/name-key";
import { basename } from "../../shared/paths";

/*
 * The page keeps what it has loaded from an address as long as it lives, and knows of a file that was
 * missing there. So a file that another program has changed since, or has brought, gets a new address.
 * Files are known by their names, as a note may embed one by its name alone.
 */

const versions = new Map<string, number>();
const listeners = new Set<(name: string) => void>();

/** What an attachment's address ends with: nothing, as long as its file is the one that was there at first. */
export function versionOf(path: string): string {
  const version = versions.get(comparableName(path));
  return version === undefined ? "" : `?v=${version}`;
}

/** Gives a file a new address everywhere. */
export function fileHasChanged(path: string): void {
  const name = comparableName(path);
  versions.set(name, (versions.get(name) ?? 0) + 1);
  for (const listener of listeners) listener(name);
}

/** Runs `redraw` when a file has changed that is embedded in a part of the page. Returns the way to end that. */
export function followEmbeddedFiles(part: Element, redraw: () => void): () => void {
  const listener = (name: string) => {
    const embeds = part.querySelectorAll<HTMLElement>("[data-embed-target]");
    const isShown = ({ dataset }: HTMLElement) =>
      comparableName(dataset.embedTarget ?? "") === name;
    if (Array.from(embeds).some(isShown)) redraw();
  };
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function comparableName(path: string): string {
  return nameKey(basename(path));
}
