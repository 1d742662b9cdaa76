import { homedir } from "node:os";
import { join } from "node:path";
import { isWithin } from "../../shared/paths";
import { ICLOUD_NAME, iCloudFolder } from "./folders";

/**
 * Gives the error words for the person where macOS has refused a folder because they have once said "Don't
 * Allow", and leaves any other as it is. To macOS the program belongs to the terminal that has started it.
 */
export function explainRefusal(
  error: NodeJS.ErrnoException,
  path: string,
  platform = process.platform,
): NodeJS.ErrnoException {
  const name = platform === "darwin" && error.code === "EPERM" && findGuarded(path);
  if (!name) return error;
  return new Error(
    `macOS doesn't let the terminal into “${name}”. Allow it in System Settings → ` +
      "Privacy & Security → Files & Folders, and try again.",
    { cause: error },
  );
}

/** The name of the folder that the person decides about, if the path is in one. */
function findGuarded(path: string): string | undefined {
  const ownFolders = ["Documents", "Desktop", "Downloads"];
  const folders: [name: string, path: string][] = [
    ...ownFolders.map((name): [string, string] => [name, join(homedir(), name)]),
    [ICLOUD_NAME, iCloudFolder()],
  ];
  return (
    folders.find(([, folder]) => isWithin(folder, path))?.[0] ??
    /^\/Volumes\/([^/]+)/.exec(path)?.[1]
  );
}
