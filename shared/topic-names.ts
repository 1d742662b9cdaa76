import { nameKey } from "./name-key";
import { basename, isMarkdownName, isWithin } from "./paths";

/** The study's folder of topics. Each folder in it is one. */
export const TOPICS_ROOT_NAME = "Topics";

/** Between the topic and the title in the name of a topic's note: "Grace — Psalm 23.md". */
const SEPARATOR = " — ";

/**
 * Where a note or folder lies once its topic's folder has another path. The topic's overview, which is called
 * like it, and the notes in the folder whose names begin with the topic take the new one. What lies elsewhere
 * stays where it is.
 */
export function pathAfterTopicRename(path: string, topicPath: string, newPath: string): string {
  if (!isWithin(topicPath, path)) return path;
  const moved = newPath + path.slice(topicPath.length);
  const topic = basename(topicPath);
  const name = basename(path);
  const isOverview = path.slice(topicPath.length + 1) === `${topic}.md`;
  if (!isOverview && !(isMarkdownName(name) && name.startsWith(topic + SEPARATOR))) return moved;
  return moved.slice(0, -name.length) + basename(newPath) + name.slice(topic.length);
}

/**
 * The name that a note in a topic's folder should have. One that begins with another of the topics
 * takes this topic instead.
 */
export function reconciledNoteName(
  name: string,
  topic: string,
  isKnownTopic: (name: string) => boolean,
): string {
  // A topic may hold the separator itself. Its notes are well named, and would grow each time.
  if (name.startsWith(topic + SEPARATOR)) return name;
  const end = name.indexOf(SEPARATOR, 1);
  if (end < 0 || !isKnownTopic(name.slice(0, end))) return name;
  return topic + name.slice(end);
}

/** Equal for two spellings of one topic: letter case doesn't count, nor how an accent is stored. */
export function topicKey(name: string): string {
  return nameKey(name.trim());
}
