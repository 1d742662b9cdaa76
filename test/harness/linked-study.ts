/*
 * Writes a study of generated notes to a temporary folder, with links that follow from each note's
 * number alone, so every run yields the same graph. Topics and subjects are crossed into one flat
 * list of names, and arithmetic on the index finds a note's topic, its parent and its far link.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { makeTemporaryFolder } from "./temporary-folder";

const TOPICS = ["Grace", "Prayer", "Covenant", "Exile", "Wisdom", "Kingdom", "Mercy", "Temple"];
const SUBJECTS = [
  ...["Abraham", "Ruth and Boaz", "The lost son", "Psalm 23", "Jonah", "Living water", "Sabbath"],
  ...["The burning bush", "Hannah", "Manna", "The vineyard", "Job's friends", "Emmaus", "Lydia"],
  ...["Melchizedek", "The still small voice", "Zacchaeus", "Nineveh", "The potter", "Bethel"],
  ...["Jubilee", "Barnabas", "The good shepherd", "Rahab", "Dry bones"],
];

/** A study of 200 notes: 25 in each of 8 topics, most linked within their own. */
export async function makeLinkedStudy(): Promise<string> {
  const study = join(await makeTemporaryFolder(), "Study");
  const names = TOPICS.flatMap((topic) => SUBJECTS.map((subject) => `${topic} — ${subject}`));
  for (const [i, name] of names.entries()) {
    const topic = TOPICS[Math.floor(i / SUBJECTS.length)] as string;
    const first = i - (i % SUBJECTS.length);
    // Note 28 is the fourth of the topic that starts at 25: its parent is 25 + floor(3 / 3) = 26,
    // and as a multiple of 7 it also links to (868 + 57) % 200 = 125.
    const links = [
      ...(i === first ? [] : [first + Math.floor((i - first) / 3)]), // a tree in each topic
      ...(i % 7 === 0 ? [(i * 31 + 57) % names.length] : []), // and ways between them
    ].map((other) => `[[${names[other]}]]`);
    // The last of each topic gets neither links nor tag. No tree link reaches it, as parents end
    // at first + 8, but a far link can: 7 leads to 74.
    const isAlone = i % SUBJECTS.length === SUBJECTS.length - 1;
    const path = join(study, "Topics", topic, `${name}.md`);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, isAlone ? "Nothing yet" : `See ${links.join(" and ")}. #${topic}`);
  }
  return study;
}
