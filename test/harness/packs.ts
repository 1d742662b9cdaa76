import type { PackManifest } from "../../shared/library";
import type { StandInPackServer } from "./pack-server";

/** Packs of each sort that the program uses, small but whole. */

export function offerTranslation(
  server: StandInPackServer,
  text = "Now it came about",
): PackManifest {
  // Books hold chapters, and chapters hold verses, so the given text becomes Ruth 1:1.
  return server.offer(
    {
      id: "bible.field",
      kind: "bible",
      name: "The Gleaner's Bible",
      abbrev: "GLB",
      author: "Ruth of Moab",
      license: "Public domain",
      description: "The book of Ruth for those who read it in the field, in short words.",
    },
    { schema: "bible-v2", translation: "GLB", books: { Ruth: [[{ text }]] } },
  );
}

export function offerLexicon(server: StandInPackServer): PackManifest {
  // Its id is also its key among the entries below.
  const god = { id: "H0430", word: "אֱלֹהִים", translit: "elohim", gloss: "God", lang: "hbo" };
  return server.offer(
    {
      id: "lexicon.short",
      kind: "lexicon",
      name: "A short Hebrew lexicon",
      author: "Ezra",
      license: "CC BY 4.0",
    },
    { schema: "lexicon-v1", name: "A short Hebrew lexicon", entries: { H0430: god } },
  );
}

/** A few verses in the first languages, with all their accents and points. */
export function offerOriginals(server: StandInPackServer): void {
  const license = "Public domain";
  // Verses are plain strings here, not objects with a `text` as in the translation above.
  const hebrew = {
    Genesis: [
      [
        "בְּרֵאשִׁ֖ית בָּרָ֣א אֱלֹהִ֑ים אֵ֥ת הַשָּׁמַ֖יִם וְאֵ֥ת הָאָֽרֶץ׃",
        "וְהָאָ֗רֶץ הָיְתָ֥ה תֹ֙הוּ֙ וָבֹ֔הוּ וְחֹ֖שֶׁךְ עַל־פְּנֵ֣י תְה֑וֹם וְר֣וּחַ אֱלֹהִ֔ים מְרַחֶ֖פֶת עַל־פְּנֵ֥י הַמָּֽיִם׃",
        "וַיֹּ֥אמֶר אֱלֹהִ֖ים יְהִ֣י א֑וֹר וַֽיְהִי־אֽוֹר׃",
      ],
    ],
  };
  server.offer(
    { id: "bible.hebrew", kind: "bible", name: "The Hebrew Bible", license },
    { schema: "bible-v2", translation: "Hebrew", books: hebrew },
  );
  // A verse's number is its place in the list, so the empty third string keeps the last one at
  // John 1:4.
  const greek = {
    John: [
      [
        "Ἐν ἀρχῇ ἦν ὁ λόγος, καὶ ὁ λόγος ἦν πρὸς τὸν θεόν, καὶ θεὸς ἦν ὁ λόγος.",
        "οὗτος ἦν ἐν ἀρχῇ πρὸς τὸν θεόν.",
        "", // as where a translation leaves a verse out
        "ἐν αὐτῷ ζωὴ ἦν, καὶ ἡ ζωὴ ἦν τὸ φῶς τῶν ἀνθρώπων·",
      ],
    ],
  };
  server.offer(
    { id: "bible.greek", kind: "bible", name: "The Greek New Testament", license },
    { schema: "bible-v2", translation: "Greek", books: greek },
  );
  const love = { id: "G0025", word: "ἀγαπάω", translit: "agapáō", gloss: "to love", lang: "grc" };
  server.offer(
    { id: "lexicon.greek", kind: "lexicon", name: "A short Greek lexicon", license },
    { schema: "lexicon-v1", name: "A short Greek lexicon", entries: { G0025: love } },
  );
}

/**
 * This note and the next link to each other by name alone, though by default they lie in different
 * folders.
 */
export const BARLEY =
  "# Barley\n\nThe first harvest of the year, in which [[Ruth the Moabite]] gleaned.\n";
export const RUTH =
  "# Ruth the Moabite\n\nShe came to Bethlehem at the [[Barley]] harvest. Ruth 1:22\n";

/**
 * Given files replace the default ones altogether. What `pack` holds wins over the manifest fields
 * below and over those that the server works out, such as the checksum; with another id the pack
 * stands beside the first instead of replacing it. The version inside the content stays "1.0"
 * whatever `pack` says.
 */
export function offerNotes(
  server: StandInPackServer,
  files: Record<string, string> = { "Barley.md": BARLEY, "People/Ruth the Moabite.md": RUTH },
  pack: Partial<PackManifest> = {},
): PackManifest {
  return server.offer(
    {
      id: "notes.harvest",
      kind: "notes",
      name: "Harvest and threshing floor",
      series: "Daily life in Israel",
      author: "Boaz of Bethlehem",
      license: "CC0",
      description: "What was sown, when it was reaped, and who might glean behind the reapers.",
      schema: "notes-v1",
      targetFolder: "Library/Harvest",
      ...pack,
    },
    { schema: "notes-v1", version: "1.0", files },
  );
}
