import { type FrontmatterValue, parseFrontmatter } from "../../shared/front-matter";
import { relativePath } from "../../shared/paths";
import { TOPICS_ROOT_NAME, topicKey } from "../../shared/topic-names";
import { parseNoteTopics } from "../notes/topics";

/** What a note says of itself, beside its title. */
export interface NoteMeta {
  type: string | null;
  topics: string[];
  created: string | null;
}

const LONG_MONTHS =
  "January February March April May June July August September October November December".split(
    " ",
  );

export function readNoteMeta(path: string, text: string, studyPath: string): NoteMeta {
  const { data } = parseFrontmatter(text);
  return {
    type: readWords(data.get("type")),
    topics: deriveNoteTopics(path, text, studyPath),
    created: readWords(data.get("created") ?? data.get("date")),
  };
}

/** The topics that the note names, then the one in whose folder it lies; none of them twice. */
export function deriveNoteTopics(path: string, text: string, studyPath: string): string[] {
  const [root, folder = "", ...inFolder] = relativePath(studyPath, path)?.split("/") ?? [];
  const isInTopic = root === TOPICS_ROOT_NAME && inFolder.length > 0;
  const names = [...parseNoteTopics(text), ...(isInTopic ? [folder] : [])];
  const keys = names.map(topicKey);
  return names.filter((_, i) => keys.indexOf(keys[i] as string) === i);
}

/** Writes out a date that begins like 2024-05-03. Any other text stays as it is. */
export function formatCreated(text: string): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})/.exec(text) ?? [];
  const monthName = LONG_MONTHS[Number(month) - 1];
  return monthName ? `${monthName} ${Number(day)}, ${Number(year)}` : text;
}

function readWords(value: FrontmatterValue | undefined): string | null {
  return (typeof value === "string" && value.trim()) || null;
}
