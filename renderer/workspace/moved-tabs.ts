import { basename, isWithin, joinPath, relativePath } from "../../shared/paths";
import {
  pathAfterTopicRename,
  reconciledNoteName,
  TOPICS_ROOT_NAME,
  topicKey,
} from "../../shared/topic-names";
import type { TabPath } from "../../shared/workspace";
import { folderPathToUri, parseFolderPath, parseTopicPath, topicNameToPath } from "./tab-paths";

/** Where a tab leads once files have changed their places: `null` when what it showed is gone. */
export type TabMove = (tab: TabPath) => TabPath | null;

/** For a note or folder, and all below it, that has another path now. */
export function followRename(oldPath: string, newPath: string): TabMove {
  return followPaths((path) =>
    isWithin(oldPath, path) ? newPath + path.slice(oldPath.length) : path,
  );
}

/** For a note or folder, and all below it, that is gone. */
export function followDeletion(gonePath: string): TabMove {
  return followPaths((path) => (isWithin(gonePath, path) ? null : path));
}

/** For a topic whose folder has another path now: its notes carry the topic in their names. */
export function followTopicRename(topicPath: string, newPath: string): TabMove {
  const followFiles = followPaths((path) => pathAfterTopicRename(path, topicPath, newPath));
  const isOfTopic = (tab: TabPath) => parseTopicPath(tab) === basename(topicPath);
  return (tab) => (isOfTopic(tab) ? topicNameToPath(basename(newPath)) : followFiles(tab));
}

/**
 * For notes that have been brought in line with their topics. A note moves only where the study has
 * it under its new name and no longer under the old one.
 */
export function followReconciling(
  studyPath: string,
  topics: readonly string[],
  isInStudy: (path: string) => boolean,
): TabMove {
  const topicsFolder = joinPath(studyPath, TOPICS_ROOT_NAME);
  const known = new Set(topics.map(topicKey));
  const isTopic = (name: string) => known.has(topicKey(name));
  return followPaths((path) => {
    const [topic = "", ...rest] = relativePath(topicsFolder, path)?.split("/") ?? [];
    if (rest.length === 0) return path;
    const name = basename(path);
    const newPath = path.slice(0, -name.length) + reconciledNoteName(name, topic, isTopic);
    return isInStudy(newPath) && !isInStudy(path) ? newPath : path;
  });
}

/** Takes the tabs of folders along, whose paths stand encoded in them. */
function followPaths(pathAfter: (path: string) => string | null): TabMove {
  return (tab) => {
    const folder = parseFolderPath(tab);
    if (folder === null) return pathAfter(tab);
    const moved = pathAfter(folder);
    return moved === folder ? tab : moved && folderPathToUri(moved);
  };
}
