import { isMarkdownName } from "../../shared/paths";
import { safeRelativePath } from "../../shared/safe-relative-path";
import { isReservedName } from "../notes/names";
import { WORKSPACE_DIR } from "../recovery/study-root";
import { isConflictCopy } from "./conflict-names";

/** What Windows reads as something else: "Ruth.md:x.md" is a hidden part of "Ruth.md". */
const OTHER_ON_WINDOWS_RE = /[<>:"|?*]|[. ](\/|$)/;

/**
 * Whether a path may be that of a note that syncs, relative to its study. The service, and a state file
 * that came with a folder, could name any file.
 */
export function isNotePath(path: unknown, platform = process.platform): path is string {
  return (
    typeof path === "string" &&
    safeRelativePath(path) === path &&
    isMarkdownName(path) &&
    !isConflictCopy(path) &&
    !path.toLowerCase().split("/").includes(WORKSPACE_DIR) &&
    !(
      platform === "win32" &&
      (OTHER_ON_WINDOWS_RE.test(path) || path.split("/").some(isReservedName))
    )
  );
}

/** Whether changes and deletions of a note here are sent. The others go with an initial upload alone. */
export function isSentByItself(path: string): boolean {
  return path.endsWith(".md") && !isConflictCopy(path);
}
