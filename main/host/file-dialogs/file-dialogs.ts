/*
 * Asks the person for a folder, files or a save path through a dialog drawn over the page. The
 * three methods differ in what they ask for and share one path: find a folder to begin in, draw,
 * wait for the choice, remember where it was made. That memory is a JSON file in the user data
 * folder, with one entry per purpose.
 */
import { readFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { atomicWriteJson } from "../../frame/atomic-write";
import { lookBriefly } from "../../frame/first-look";
import { appFolders, documentsFolder } from "../../frame/folders";
import type { Draw } from "../drawing";
import type { Desktop } from "../types";
import { follow, makeFolder, nearestFolder, readFolder } from "./folders";
import { listPlaces } from "./places";
import type { FileDialogRequest, FileQuestions } from "./records";

type Asking = Omit<FileDialogRequest, "kind" | "folder">;

/**
 * answerQuestion looks a function up by its key here; a name it doesn't find yields undefined, not
 * an error.
 */
export const fileQuestions: FileQuestions = { listPlaces, follow, makeFolder };

/** The desktop's file dialogs, drawn over the page. */
export function createFileDialogs(
  draw: Draw,
): Pick<Desktop, "chooseFolder" | "chooseFiles" | "chooseSavePath"> {
  async function choose(asking: Asking): Promise<string[]> {
    const folder = await readFolder(await usualFolder(asking.purpose));
    const request: FileDialogRequest = { kind: "file-dialog", ...asking, folder };
    const chosen = (await draw(request, fileQuestions)) as string[] | null;
    const paths = (chosen ?? []).map((path) => resolve(path)); // with the system's own separators
    // A cancelled dialog leaves the memory as it was. For a chosen folder its parent is kept:
    // after /home/notes the next one begins in /home.
    if (paths[0]) await rememberFolder(asking.purpose, dirname(paths[0]));
    return paths;
  }

  return {
    async chooseFolder({ title, proposedName }) {
      const [path] = await choose({ purpose: "folder", title, filters: [], proposedName });
      return path ?? null;
    },
    chooseFiles({ title, filters }) {
      return choose({ purpose: "files", title, filters, proposedName: "" });
    },
    async chooseSavePath({ title, filters, defaultFileName }) {
      const asking: Asking = { purpose: "save", title, filters, proposedName: defaultFileName };
      const [path] = await choose(asking);
      return path ?? null;
    },
  };
}

/** Where the person was last, for each purpose. */
type LastFolders = Partial<Record<FileDialogRequest["purpose"], string>>;

async function usualFolder(purpose: FileDialogRequest["purpose"]): Promise<string> {
  const last = (await readLastFolders())[purpose];
  // Its network may be away.
  const isAnswering = typeof last === "string" && (await lookBriefly(last)) !== undefined;
  // nearestFolder copes with a folder that has since gone, by going up to one that exists.
  return nearestFolder(isAnswering ? last : await documentsFolder());
}

async function rememberFolder(
  purpose: FileDialogRequest["purpose"],
  folder: string,
): Promise<void> {
  // The spread keeps the entries of the other purposes, since the whole file is rewritten.
  const folders: LastFolders = { ...(await readLastFolders()), [purpose]: folder };
  // Not worth a failure: the next dialog then begins elsewhere.
  await atomicWriteJson(lastFoldersFile(), folders).catch(() => {});
}

async function readLastFolders(): Promise<LastFolders> {
  try {
    // A file that holds null counts as empty, and broken JSON ends in the catch as a missing file
    // does.
    return JSON.parse(await readFile(lastFoldersFile(), "utf8")) ?? {};
  } catch {
    return {}; // nothing was chosen yet
  }
}

function lastFoldersFile(): string {
  return join(appFolders().userData, "last-folders.json");
}
