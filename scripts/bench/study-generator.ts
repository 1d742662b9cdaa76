import { createHash } from "node:crypto";
import { cp, mkdir, mkdtemp, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { PROJECT } from "../project.mjs";

export interface StudySize {
  notes: number;
  folders: number;
  meanBytes: number;
  /** The same seed gives the same bytes. */
  seed: number;
}

const DEFAULT_SIZE: StudySize = { notes: 5000, folders: 50, meanBytes: 4096, seed: 1 };

/** Two notes of every study, for measuring what a long text costs. They count among its notes. */
export const LONG_NOTE = "Long note of 200 KB.md";
export const VERY_LONG_NOTE = "Long note of 1 MB.md";

const KEPT_STUDIES = join(PROJECT, "build/bench");
const LINKS_PER_NOTE = 5;
const VOCABULARY_SIZE = 12_000;

/**
 * The folder of a generated study, made once and kept. It is for reading alone: whoever lets the
 * program open it takes a copy.
 */
export async function provideStudy(size: Partial<StudySize> = {}): Promise<string> {
  const wanted = { ...DEFAULT_SIZE, ...size };
  const generator = await readFile(join(import.meta.dirname, "study-generator.ts"));
  const version = createHash("sha256").update(generator).digest("hex").slice(0, 8);
  const name = [wanted.notes, wanted.folders, wanted.meanBytes, wanted.seed, version].join("-");
  const folder = join(KEPT_STUDIES, name);
  if (await stat(folder).catch(() => null)) return folder;

  await mkdir(KEPT_STUDIES, { recursive: true });
  const unfinished = await mkdtemp(`${folder}.`);
  for (const [path, text] of generateNotes(wanted)) {
    await mkdir(join(unfinished, dirname(path)), { recursive: true });
    await writeFile(join(unfinished, path), text);
  }
  await rename(unfinished, folder).catch(async (error) => {
    await rm(unfinished, { recursive: true });
    if (!(await stat(folder).catch(() => null))) throw error; // else someone else was faster
  });
  return folder;
}

/** A copy that may be opened and written to. It goes when the measuring is over. */
export async function copyGeneratedStudy(size: Partial<StudySize> = {}): Promise<string> {
  const original = await provideStudy(size);
  const study = join(await makeTemporaryFolder(), "Study");
  await cp(original, study, { recursive: true });
  return study;
}

/** Every note of such a study, as its path and its text. */
export function* generateNotes(size: StudySize): Generator<[path: string, text: string]> {
  const random = seededRandom(size.seed);
  const words = makeVocabulary(random);
  const paths = notePaths(size, words, random);
  for (const path of paths) {
    // Three notes in four have between a half and one and a half times the mean size.
    let bytes = size.meanBytes * (0.33 + 1.34 * random());
    if (path === LONG_NOTE) bytes = 200_000;
    if (path === VERY_LONG_NOTE) bytes = 1_000_000;
    yield [path, writeNote({ path, paths, bytes, words, random })];
  }
}

type Random = () => number;

/** Numbers from 0 up to 1, the same row of them for the same seed (the generator "mulberry32"). */
function seededRandom(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

function pick<Item>(items: readonly Item[], random: Random): Item {
  return items[Math.floor(items.length * random())] as Item;
}

const COMMON_WORDS =
  "the and of to that in he shall unto for his a they be is with not all thou it him them as which " +
  "have was thy my said but me from LORD her God their so this were an man by are you when on out " +
  "had therefore up into do then there came our one your people day house she word who son what land " +
  "upon king Israel men let go saith before against hand may things also because come will father " +
  "heart made earth way children after even good heaven Jesus grace faith prayer love light peace";

const SYLLABLES =
  "ba be bi do da ga he ho ja ka la le li ma me mo na ne ni ra ro sa se sha ta te ti za";

/** Common words first, then rarer ones made of syllables. */
function makeVocabulary(random: Random): string[] {
  const words = new Set(COMMON_WORDS.split(" "));
  const syllables = SYLLABLES.split(" ");
  while (words.size < VOCABULARY_SIZE) {
    const length = 2 + Math.floor(3 * random());
    words.add(Array.from({ length }, () => pick(syllables, random)).join(""));
  }
  return Array.from(words);
}

/** The second word of the list stands half as often as the first, the tenth a tenth as often. */
function pickWord(words: readonly string[], random: Random): string {
  return words[Math.floor(words.length ** random()) - 1] as string;
}

const TOPICS = "Grace Faith Prayer Hope Mercy Covenant Kingdom Wisdom Rest Exile".split(" ");

/** A fifth of the folders are topics. Each folder has one note named "Index". */
function notePaths(size: StudySize, words: string[], random: Random): string[] {
  const folders = Array.from({ length: size.folders }, (_, i) =>
    i < size.folders / 5
      ? `Topics/${TOPICS[i] ?? `Topic ${i}`}`
      : `Studies/${capitalise(pick(words, random))} ${i}`,
  );
  const paths = [LONG_NOTE, VERY_LONG_NOTE, ...folders.map((folder) => `${folder}/Index.md`)];
  while (paths.length < size.notes) {
    const title = `${capitalise(pick(words, random))} ${pick(words, random)} ${paths.length}`;
    paths.push(`${folders[paths.length % folders.length]}/${title}.md`);
  }
  return paths;
}

interface NoteOutline {
  path: string;
  /** Of all notes, for the links. */
  paths: string[];
  bytes: number;
  words: string[];
  random: Random;
}

function writeNote({ path, paths, bytes, words, random }: NoteOutline): string {
  const created = `20${20 + Math.floor(6 * random())}-0${1 + Math.floor(9 * random())}-15`;
  const topics = random() < 0.2 ? `topics: [${pick(TOPICS, random)}]\n` : "";
  const name = path.slice(path.lastIndexOf("/") + 1, -".md".length);
  const blocks = [`---\ncreated: ${created}\n${topics}---`, `# ${name}`];

  let length = blocks.join("\n\n").length;
  const add = (block: string) => {
    blocks.push(block);
    length += block.length + 2;
  };
  const links = Array.from({ length: LINKS_PER_NOTE }, (_, i) => writeLink(i, paths, random));
  // The links stand in the first paragraphs, so that the shortest note has all of them.
  for (const link of links) add(`${writeSentences(1, words, random)} See ${link}.`);
  add(`#${pick(TOPICS, random).toLowerCase()} #${pick(words, random)}/${pick(words, random)}`);
  while (length < bytes) {
    const kind = random();
    if (kind < 0.1) add(`## ${capitalise(pickWord(words, random))} ${pickWord(words, random)}`);
    else if (kind < 0.2) add(`> ${writeSentences(2, words, random)}\n— ${writeReference(random)}`);
    else if (kind < 0.3)
      add(`- ${writeSentences(1, words, random)}\n- **${pickWord(words, random)}**`);
    else add(`${writeSentences(4, words, random)} (${writeReference(random)})`);
  }
  return `${blocks.join("\n\n")}\n`;
}

/** Some notes are linked to far more often than others, as in any study. */
function writeLink(i: number, paths: string[], random: Random): string {
  const path = paths[Math.floor(paths.length * random() ** 2)] as string;
  const target = path.slice(0, -".md".length);
  const name = target.slice(target.lastIndexOf("/") + 1);
  if (name === "Index" || i === 0) return `[[${target}]]`;
  if (i === 1) return `[[${name}|this note]]`;
  if (i === 2) return `[[${name}#${name}]]`;
  return `[[${name}]]`;
}

const BOOKS = [
  ...["Genesis", "Exodus", "Deut", "1 Samuel", "Psalms", "Ps", "Isaiah", "Jeremiah", "Ezekiel"],
  ...["Matthew", "Mark", "Luke", "John", "Acts", "Romans", "Rom", "1 Cor", "Hebrews", "Revelation"],
];

function writeReference(random: Random): string {
  const verse = 1 + Math.floor(15 * random());
  const range = random() < 0.2 ? `-${verse + 2}` : "";
  return `${pick(BOOKS, random)} ${1 + Math.floor(13 * random())}:${verse}${range}`;
}

function writeSentences(count: number, words: string[], random: Random): string {
  const sentences = Array.from({ length: count }, () => {
    const length = 6 + Math.floor(12 * random());
    return `${capitalise(Array.from({ length }, () => pickWord(words, random)).join(" "))}.`;
  });
  return sentences.join(" ");
}

function capitalise(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
