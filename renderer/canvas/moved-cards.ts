import type { CanvasElement, CanvasScene } from "../../shared/canvas/scene";
import { dirname, isWithin, joinPath, relativePath } from "../../shared/paths";
import { noteLink } from "./note-link";

/**
 * Note cards hold absolute paths, so once a study's folder is renamed, copied or brought from another
 * machine, they lead elsewhere: in a copy the person would write into the notes of the original. Such a
 * card then leads to the same place inside the study, where there is such a note.
 */
export async function followMovedCards(
  scene: CanvasScene,
  studyPath: string,
  findFiles: (paths: string[]) => Promise<string[]>,
): Promise<CanvasScene> {
  const foreignPaths = new Set<string>();
  for (const element of scene.elements) {
    const path = readNotePath(element);
    if (path !== null && !isWithin(studyPath, path)) foreignPaths.add(path);
  }
  if (foreignPaths.size === 0 || studyPath === "") return scene;

  const homeOf = (folder: string, path: string) =>
    joinPath(studyPath, relativePath(folder, path) ?? "");
  const asked = Array.from(foreignPaths, (path) =>
    listFolders(path).map((folder) => homeOf(folder, path)),
  );
  const there = new Set(await findFiles(Array.from(new Set(asked.flat()))));
  const formerRoots = Array.from(foreignPaths).flatMap(
    (path) => listFolders(path).find((folder) => there.has(homeOf(folder, path))) ?? [],
  );
  // The shortest first: a note that has gone may have a namesake higher up in the study.
  formerRoots.sort((a, b) => a.length - b.length);
  const homes = new Map<string, string>();
  for (const path of foreignPaths) {
    const formerRoot = formerRoots.find((root) => isWithin(root, path));
    const home = formerRoot === undefined ? "" : homeOf(formerRoot, path);
    if (there.has(home)) homes.set(path, home);
  }
  return {
    ...scene,
    elements: scene.elements.map((element) => {
      const home = homes.get(readNotePath(element) ?? "");
      return home === undefined ? element : leadTo(element, home);
    }),
  };
}

function readNotePath({ customData }: CanvasElement): string | null {
  const { kind, notePath } = (customData ?? {}) as { kind?: unknown; notePath?: unknown };
  return kind === "note-card" && typeof notePath === "string" && notePath !== "" ? notePath : null;
}

/** All above a path, the highest first. */
function listFolders(path: string): string[] {
  const folder = dirname(path);
  return folder === "" || folder === path ? [] : [...listFolders(folder), folder];
}

function leadTo(element: CanvasElement, notePath: string): CanvasElement {
  return { ...element, link: noteLink(notePath), customData: { kind: "note-card", notePath } };
}
