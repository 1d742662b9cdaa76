import type { VerseRef } from "../../shared/bible/records";
import {
  buildVerseNoteBaseName,
  composeVerseNoteSeed,
  formatVerseAsBlockquote,
  formatVerseSpec,
} from "../../shared/bible/verse-texts";
import { parseFrontmatter, serializeTopic } from "../../shared/front-matter";
import { isSamePath, isWithin, joinPath, noteName, sanitizeFilename } from "../../shared/paths";
import { topicKey } from "../../shared/topic-names";
import { parseNoteTopics, type TopicFolder } from "../notes/topics";
import type { SearchGraphData, SearchGraphNode } from "./bible-search-graph";
import { bibleSearchQueryGraphGroups, type SearchTermGroup } from "./search-groups";

/** The study as a plan finds it. */
export interface MaterializationSnapshot {
  topics: readonly TopicFolder[];
  files: readonly { path: string }[];
  /** A note's text as it stands now. */
  contentFor: (path: string) => string | null;
  /** Stamped on new notes. */
  now?: Date;
}

/** A verse of the graph that is to be written about. */
interface PlannedVerse {
  nodeId: string;
  ref: VerseRef;
  text: string;
  translation: string;
  /** Such as "John 3:16". */
  spec: string;
}

/** A topic for one group of the query, with the note that lists its verses. */
export interface TopicTocPlan {
  topicName: string;
  /** The topic's folder; `null` when it is still to be made. */
  topicPath: string | null;
  /** Where the list lies in that folder, or would. */
  tocPath: string | null;
  tocExists: boolean;
  /** In the order of their text. */
  connectedVerses: PlannedVerse[];
  /** The text of a new list. */
  tocBody: string;
}

/** A note about one verse in one topic. */
export interface PlannedVerseNote {
  topicName: string;
  verse: PlannedVerse;
  existingPath: string | null;
  /** The name and text of a new one. */
  baseName: string;
  body: string;
}

/** What a click on a verse makes: for each of its topics, a note for it and for each verse near it. */
export interface VerseMaterializationPlan {
  clicked: PlannedVerse;
  topics: TopicTocPlan[];
  notes: PlannedVerseNote[];
}

/** The topic that a click on a term makes; `null` when it is no term, or can't name a folder. */
export function planKeywordTopicToc(
  data: SearchGraphData,
  termId: string,
  snapshot: MaterializationSnapshot,
): TopicTocPlan | null {
  const term = data.nodes.find(({ id }) => id === termId);
  const group = term?.kind === "term" && queryGroupForTerm(data, term);
  if (!group || group.topicName === "") return null;
  const graph = graphMaps(data);
  const verses = verseIdsForTopicGroup(group, graph);
  const near = verses.flatMap((id) => graph.near.get(id) ?? []);
  return planTopic(group.topicName, [...verses, ...near], graph, readStudy(snapshot));
}

/** The notes that a click on a verse makes; `null` when it is no verse. */
export function planVerseMaterialization(
  data: SearchGraphData,
  verseId: string,
  snapshot: MaterializationSnapshot,
): VerseMaterializationPlan | null {
  const graph = graphMaps(data);
  const clicked = graph.verses.get(verseId);
  if (!clicked) return null;
  const study = readStudy(snapshot);
  const connected = [verseId, ...(graph.near.get(verseId) ?? [])];
  const topics = queryGroupsForVerse(data, verseId, graph).map(({ topicName }) =>
    planTopic(topicName, connected, graph, study),
  );
  const notes = topics.flatMap(({ topicName, topicPath, connectedVerses }) =>
    connectedVerses.map((verse) => ({
      topicName,
      verse,
      existingPath: study.findVerseNote(verse, topicName, topicPath),
      baseName: buildVerseNoteBaseName(verse.ref, topicName),
      body: composeSearchVerseNoteSeed(topicName, verse, connectedVerses, snapshot.now),
    })),
  );
  return { clicked, topics, notes };
}

/** "the  lord's prayer" becomes "The Lord's Prayer". What folders can't hold is left out. */
function titleCaseTopic(label: string): string {
  return sanitizeFilename(label)
    .replace(/\s+/g, " ")
    .replace(/(^| )(\p{L})/gu, (start) => start.toUpperCase());
}

interface TopicGroup extends SearchTermGroup {
  topicName: string;
}

function queryTopicGroups({ query, terms }: SearchGraphData): TopicGroup[] {
  return bibleSearchQueryGraphGroups(query, terms).map((group) => ({
    ...group,
    topicName: titleCaseTopic(group.label),
  }));
}

/** The group whose node a term is, else the first that holds it as a word. */
function queryGroupForTerm(data: SearchGraphData, { id, label }: SearchGraphNode): TopicGroup {
  const groups = queryTopicGroups(data);
  return (
    groups.find(({ termId }) => termId === id) ??
    groups.find(({ tokenTermIds }) => tokenTermIds.includes(id)) ?? {
      label,
      terms: [label.toLowerCase()],
      termId: id,
      tokenTermIds: [id],
      topicName: titleCaseTopic(label),
    }
  );
}

/** The groups that a verse belongs to. Of those that come to one topic, the first. */
function queryGroupsForVerse(
  data: SearchGraphData,
  verseId: string,
  { termsOf }: GraphMaps,
): TopicGroup[] {
  const terms = termsOf.get(verseId) ?? [];
  const groups = queryTopicGroups(data).filter(
    ({ termId, tokenTermIds, topicName }) =>
      topicName !== "" &&
      (terms.includes(termId) || tokenTermIds.every((id) => terms.includes(id))),
  );
  const keys = groups.map(({ topicName }) => topicKey(topicName));
  return groups.filter((_group, i) => keys.indexOf(keys[i] as string) === i);
}

/** The verses of a group; of one without a node of its own, those that hold all its words. */
function verseIdsForTopicGroup(
  { termId, tokenTermIds }: TopicGroup,
  { versesOf }: GraphMaps,
): string[] {
  const own = versesOf.get(termId);
  if (own) return own;
  const [first = [], ...others] = tokenTermIds.map((id) => versesOf.get(id) ?? []);
  return first.filter((id) => others.every((verses) => verses.includes(id)));
}

/** Who is joined to whom. */
interface GraphMaps {
  verses: Map<string, PlannedVerse>;
  versesOf: Map<string, string[]>;
  termsOf: Map<string, string[]>;
  /** The verses that share a word with a verse, near it. */
  near: Map<string, string[]>;
}

function graphMaps({ nodes, edges }: SearchGraphData): GraphMaps {
  const maps: GraphMaps = {
    verses: new Map(),
    versesOf: new Map(),
    termsOf: new Map(),
    near: new Map(),
  };
  for (const node of nodes) {
    if (node.kind !== "verse") continue;
    const { id, ref, detail: text, translation } = node;
    const spec = formatVerseSpec(ref);
    maps.verses.set(id, { nodeId: id, ref, text, spec, translation: translation || "KJV" });
  }
  for (const { kind, source, target } of edges) {
    if (kind === "term-verse") {
      addTo(maps.versesOf, source, target);
      addTo(maps.termsOf, target, source);
    } else if (kind === "verse-verse") {
      addTo(maps.near, source, target);
      addTo(maps.near, target, source);
    }
  }
  return maps;
}

function addTo(lists: Map<string, string[]>, key: string, item: string): void {
  const list = lists.get(key);
  if (list) list.push(item);
  else lists.set(key, [item]);
}

function planTopic(
  topicName: string,
  verseIds: readonly string[],
  graph: GraphMaps,
  study: StudyLookup,
): TopicTocPlan {
  const topicPath =
    study.topics.find(({ name }) => topicKey(name) === topicKey(topicName))?.path ?? null;
  const tocPath = topicPath && joinPath(topicPath, `${topicName}.md`);
  const existing = tocPath && study.files.find(({ path }) => isSamePath(path, tocPath));
  const connectedVerses = Array.from(new Set(verseIds))
    .flatMap((id) => graph.verses.get(id) ?? [])
    .sort((a, b) => a.spec.localeCompare(b.spec));
  const links = connectedVerses.map((verse) => {
    const note = study.findVerseNote(verse, topicName, topicPath);
    return note === null ? `[[${verse.spec}]]` : `[[${noteName(note)}|${verse.spec}]]`;
  });
  return {
    topicName,
    topicPath,
    connectedVerses,
    tocPath: existing ? existing.path : tocPath,
    tocExists: Boolean(existing),
    tocBody: composeTopicTocSeed(topicName, links, study.now),
  };
}

interface StudyLookup extends MaterializationSnapshot {
  /** The note about a verse that a topic has already. */
  findVerseNote(verse: PlannedVerse, topicName: string, topicPath: string | null): string | null;
}

/** Reads the notes once, as a plan may look for hundreds of verses. */
function readStudy(snapshot: MaterializationSnapshot): StudyLookup {
  const notes = new Map<string, { path: string; topics: string[] }[]>();
  for (const { path } of snapshot.files) {
    const text = snapshot.contentFor(path);
    if (!text?.includes("verse")) continue; // most notes, which need no parsing
    const spec = parseFrontmatter(text).data.get("verse");
    if (typeof spec !== "string") continue;
    const sameVerse = notes.get(spec.trim()) ?? [];
    sameVerse.push({ path, topics: parseNoteTopics(text).map(topicKey) });
    notes.set(spec.trim(), sameVerse);
  }
  return {
    ...snapshot,
    findVerseNote({ spec }, topicName, topicPath) {
      const note = notes.get(spec)?.find(({ path, topics }) => {
        const isInside = topicPath !== null && isWithin(topicPath, path);
        return isInside || topics.includes(topicKey(topicName));
      });
      return note?.path ?? null;
    },
  };
}

function composeTopicTocSeed(topicName: string, links: readonly string[], now = new Date()) {
  return [
    "---",
    "type: topic-index",
    serializeTopic(topicName),
    `created: ${now.toISOString().slice(0, 10)}`,
    "---",
    "",
    `# ${topicName}`,
    "",
    "## Connected verses",
    ...links.map((link) => `- ${link}`),
    "",
  ].join("\n");
}

function composeSearchVerseNoteSeed(
  topicName: string,
  verse: PlannedVerse,
  connectedVerses: readonly PlannedVerse[],
  now?: Date,
): string {
  const { ref, text, translation } = verse;
  const seed = composeVerseNoteSeed(ref, { topicName, headingPrefix: topicName, now });
  const quote = text.trim() && `${formatVerseAsBlockquote(ref, [{ text }], translation)}\n\n`;
  const related = connectedVerses.filter(({ spec }) => spec !== verse.spec);
  if (related.length === 0) return seed + quote;
  const links = related.map(({ spec }) => `- [[${spec}]]\n`);
  return `${seed}${quote}## Related verses\n${links.join("")}`;
}
