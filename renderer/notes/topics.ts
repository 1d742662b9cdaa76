import { compareByName } from "../../shared/by-name";
import { parseFrontmatter } from "../../shared/front-matter";
import { toSlashes } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";
import { TOPICS_ROOT_NAME, topicKey } from "../../shared/topic-names";
import { PerNote } from "./per-note";

/** A folder directly in the study's folder "Topics". */
export interface TopicFolder {
  name: string;
  path: string;
}

/** Each topic's notes by its name, in the order of the topics. A topic without notes has an empty list. */
export type TopicMembership = ReadonlyMap<string, StudyTreeNode[]>;

export function listTopicFolders(root: StudyTreeNode): TopicFolder[] {
  const isTopicsRoot = ({ kind, name }: StudyTreeNode) =>
    kind === "dir" && name === TOPICS_ROOT_NAME;
  return (root.children?.find(isTopicsRoot)?.children ?? [])
    .filter(({ kind }) => kind === "dir")
    .map(({ name, path }) => ({ name, path }))
    .sort((a, b) => compareByName(a.name, b.name));
}

/** A note belongs to the topic in whose folder it lies, and to those that its front matter names. */
export function buildTopicMembership(
  topics: readonly TopicFolder[],
  notes: readonly StudyTreeNode[],
  textOf: (path: string) => string | null,
): TopicMembership {
  return assignNotes(topics, notes, (path) => parseNoteTopics(textOf(path)));
}

/**
 * The membership of a study while it is worked on. An edit or a save has one note read again, and
 * the very same map comes back for as long as it says the same.
 */
export class TopicMembershipKeeper {
  #declaredTopics = new PerNote((text) => {
    const names = parseNoteTopics(text);
    return names.length > 0 ? names : null;
  });
  #sources: unknown[] = [];
  #membership: TopicMembership = new Map();

  /** Takes a note's text as it stands now, unsaved changes included; `null` when the note has gone. */
  setText(path: string, text: string | null): void {
    this.#declaredTopics.setText(path, text);
  }

  getMembership(topics: readonly TopicFolder[], notes: readonly StudyTreeNode[]): TopicMembership {
    const declared = this.#declaredTopics.facts;
    const sources = [topics, notes, declared];
    if (sources.every((source, i) => source === this.#sources[i])) return this.#membership;
    this.#sources = sources;
    const membership = assignNotes(topics, notes, (path) => declared.get(path) ?? []);
    if (!isSameMembership(membership, this.#membership)) this.#membership = membership;
    return this.#membership;
  }
}

/** What a note's front matter declares, whether there is such a topic or not. */
export function parseNoteTopics(text: string | null): string[] {
  const declared = parseFrontmatter(text ?? "").data.get("topics") ?? [];
  return [declared].flat().flatMap((name) => (typeof name === "string" && name.trim()) || []);
}

/** One pass over the notes, however many topics there are. */
function assignNotes(
  topics: readonly TopicFolder[],
  notes: readonly StudyTreeNode[],
  declaredTopicsOf: (path: string) => readonly string[],
): TopicMembership {
  const members = topics.map((): StudyTreeNode[] => []);
  // Some disks tell "Hope" from "hope"; a note that names one belongs to both.
  const byKey = new Map<string, number[]>();
  for (const [i, { name }] of topics.entries()) {
    const key = topicKey(name);
    byKey.set(key, [...(byKey.get(key) ?? []), i]);
  }
  const byFolder = new Map(topics.map(({ path }, i) => [toSlashes(path), i]));
  const rootDepth = (topics[0] ? toSlashes(topics[0].path) : "").split("/").length;
  for (const note of notes) {
    const folder = toSlashes(note.path).split("/", rootDepth).join("/");
    const declared = declaredTopicsOf(note.path).flatMap((name) => byKey.get(topicKey(name)) ?? []);
    for (const i of new Set([byFolder.get(folder) ?? -1, ...declared])) members[i]?.push(note);
  }
  return new Map(
    topics.map(({ name }, i) => [
      name,
      (members[i] ?? []).sort((a, b) => compareByName(a.name, b.name)),
    ]),
  );
}

function isSameMembership(a: TopicMembership, b: TopicMembership): boolean {
  const others = Array.from(b);
  return (
    a.size === b.size &&
    Array.from(a).every(([topic, notes], i) => {
      const [otherTopic, otherNotes = []] = others[i] ?? [];
      return topic === otherTopic && isSameList(notes, otherNotes);
    })
  );
}

function isSameList(a: readonly StudyTreeNode[], b: readonly StudyTreeNode[]): boolean {
  const isSame = ({ path, createdAt }: StudyTreeNode, other: StudyTreeNode | undefined) =>
    path === other?.path && createdAt === other.createdAt;
  return a.length === b.length && a.every((note, i) => isSame(note, b[i]));
}
