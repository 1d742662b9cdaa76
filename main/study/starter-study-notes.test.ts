/*
 * Checks the starter study that ships in the project's resources against the app's own rules for
 * links, quotations and topic notes. The study is listed, indexed and read once while the module
 * loads, and the tests share these notes and change nothing in them. Each test parses what a note
 * says and then builds or looks up the same thing with the app's functions, so a note fails as
 * soon as it strays from what the app itself would write.
 */
import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { listTopicFolders } from "../../renderer/notes/topics";
import { PROJECT } from "../../scripts/project.mjs";
import { BOOKS } from "../../shared/bible/books";
import { createBibleRefParser } from "../../shared/bible/references";
import {
  buildVerseNoteBaseName,
  composeVerseNoteSeed,
  formatVerseAsBlockquote,
  formatVerseSpec,
} from "../../shared/bible/verse-texts";
import { parseFrontmatter } from "../../shared/front-matter";
import { buildIndex, flattenStudyFiles, resolveLink } from "../../shared/links/note-index";
import { parseWikilinks } from "../../shared/links/note-text";
import { stripMarkdownExt } from "../../shared/paths";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { lookupChapter, lookupVerseRange } from "../bible/verses";
import { setAppFolders } from "../frame/folders";
import { listFiles } from "./tree";

const folder = await makeTemporaryFolder("file");
setAppFolders({ userData: folder, documents: folder, resources: join(PROJECT, "resources") });
const study = await listFiles(join(PROJECT, "resources/starter-study"));
const index = buildIndex(study.path, flattenStudyFiles(study));
const notes = await Promise.all(
  index.files.map(async ({ name, path }) => ({ name, path, text: await readFile(path, "utf8") })),
);
const { parse, scan } = createBibleRefParser(BOOKS);

test("has links that all lead to a note or a verse", () => {
  // Being readable as a reference isn't enough: the target must be spelled as `formatVerseSpec`
  // spells it, and the verse must have text.
  const isVerse = (target: string) => {
    const ref = parse(target);
    return ref && formatVerseSpec(ref) === target && lookupVerseRange(ref).length > 0;
  };
  const lost = notes.flatMap(({ path, text }) =>
    parseWikilinks(text).filter(
      ({ target }) => !resolveLink(target, path, index) && !isVerse(target),
    ),
  );
  expect(lost).toEqual([]);
});

test("quotes the built-in text letter by letter", () => {
  for (const { text } of notes) {
    // The match runs on into the line below the quotation, which names the verse, so the
    // comparison covers that line too.
    for (const [quotation, source = ""] of text.matchAll(/^(?:> .*\n)+(.*)$/gm)) {
      const ref = parse(source);
      expect(quotation).toBe(ref && formatVerseAsBlockquote(ref, lookupVerseRange(ref)));
    }
    // Words within a sentence come from a chapter that the note names.
    const verses = scan(text).flatMap(({ ref }) => lookupChapter(ref.book, ref.chapter));
    // Words have to stand within one verse; a quotation that runs over into the next verse would
    // be listed as foreign.
    const foreignWords = Array.from(text.matchAll(/“([^”]+)”/g), ([, words = ""]) => words).filter(
      (words) => !verses.some((verse) => verse.text.includes(words)),
    );
    expect(foreignWords).toEqual([]);
  }
});

test("has topics with notes that are named and begun like every verse note", () => {
  const topics = listTopicFolders(study);
  expect(topics).toHaveLength(2);
  for (const topic of topics) {
    const members = notes.filter(({ path }) => dirname(path) === topic.path);
    // Without this, a topic with no notes would pass, as the loop below would check nothing.
    expect(members).not.toEqual([]);
    for (const { name, text } of members) {
      const { data } = parseFrontmatter(text);
      const ref = parse(String(data.get("verse")));
      if (!ref) throw new Error(`"${name}" names no verse`);
      expect(stripMarkdownExt(name)).toBe(buildVerseNoteBaseName(ref, topic.name));
      const options = { topicName: topic.name, headingPrefix: topic.name };
      const now = new Date(String(data.get("created")));
      // The note's own `created` goes in as the time, so the seed comes out the same on any day.
      // The note may go on after it.
      expect(text.startsWith(composeVerseNoteSeed(ref, { ...options, now }))).toBe(true);
    }
  }
});
