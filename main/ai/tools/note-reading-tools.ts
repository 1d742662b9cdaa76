/*
 * Gives the model four ways to get at the Markdown notes of a study: reading one, listing them,
 * searching their text and showing one in the editor. A call goes through parse and then execute,
 * where a path that was given is resolved against the study before the note is touched. Listing
 * and searching share one folder walk, which decides what is skipped; searching then reads the
 * notes in batches and cuts a snippet around each hit. Caps on characters, entries and hits keep
 * the answers short.
 */
import { fanOut } from "../../frame/fan-out";
import { readWhileRunning } from "../../frame/quitting";
import { broadcastNavigate } from "../../frame/window-requests";
import { inTurn } from "../../notes/turns";
import { collectFiles, type WalkEntry } from "../../notes/walk";
import { readFile } from "../../study/note-files";
import { getStrictBool, getString } from "./arguments";
import { type AiTool, defineTools, succeeded, type ToolContext, ToolError } from "./registry";
import {
  readNoteFile,
  relativeToStudy,
  requireFileExists,
  requireMdPathStrict,
  resolveStudyPath,
} from "./study-paths";

const READ_NOTE_MAX_CHARS = 32_000;
const LIST_NOTES_MAX = 200;
const SEARCH_MAX_HITS = 20;
/** How much of a note is shown on each side of what was found. */
const SEARCH_SNIPPET_RADIUS = 80;
/** The most notes that one search reads. */
const VISIT_CAP = 5000;
/** So many notes are read ahead before the hits are counted. */
const NOTES_AHEAD = 500;

/** At the top of a study these hold what the person hasn't written. */
const RESERVED_TOP_LEVEL_FOLDERS: ReadonlySet<string> = new Set([
  "Library",
  "attachments",
  "recordings",
  "locations",
]);

/**
 * With base sensitivity "paul", "Paul" and "Pául" count as equal in most locales, so upper-case
 * names don't form a block of their own.
 */
const collator = new Intl.Collator(undefined, { sensitivity: "base" });

const readNote: AiTool<{ path: string }> = {
  name: "read_note",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const absolutePath = await resolveStudyPath(context, path, "Read");
    requireMdPathStrict(path, "Read", "read");
    // Waits for its turn on this path, so the read can't fall between the steps of a write that
    // takes the same turn.
    const text = await inTurn(absolutePath, () => readNoteFile(absolutePath, path, "Read"));
    // A token has some four letters, so the note takes a quarter of what a small model can hold.
    const shownChars = Math.min(context.contextLimit || Infinity, READ_NOTE_MAX_CHARS);
    // With a limit of 8192 a text of 10,000 characters leaves 1808 unshown. A limit of 0 or none
    // counts as infinite, so 32,000 applies. Zero or less means that the whole text fits.
    const rest = text.length - shownChars;
    const suffix = rest > 0 ? `\n\n[…note truncated; ${rest} more characters not shown]` : "";
    const result = `<note path="${path}">\n${text.slice(0, shownChars)}${suffix}\n</note>`;
    return succeeded(result, `Read ${path}`);
  },
};

const listNotes: AiTool<{ folder: string; includeLibrary: boolean }> = {
  name: "list_notes",
  parse: (args) => ({
    folder: getString(args, "folder"),
    includeLibrary: getStrictBool(args, "include_library"),
  }),
  async execute({ folder, includeLibrary }, context) {
    const start =
      folder === "" ? context.studyRoot : await resolveStudyPath(context, folder, "List");
    // A named folder is listed with its reserved folders whatever include_library says; the flag
    // matters only for a listing of the whole study.
    const notes = await collectNotes(start, folder !== "" || includeLibrary);
    // The cut comes before the sort: a large study yields the first 200 notes of the walk, put in
    // order, and not the first 200 of the alphabet.
    const paths = notes
      .slice(0, LIST_NOTES_MAX)
      .map(({ abs }) => relativeToStudy(context, abs))
      .sort(collator.compare);
    const isCut = paths.length === LIST_NOTES_MAX;
    const marker = isCut ? `\n\n[…truncated at ${LIST_NOTES_MAX} entries]` : "";
    // An empty folder makes the && yield an empty string, so the summary then ends after "notes".
    return succeeded(
      paths.length > 0 ? paths.join("\n") + marker : "(no notes found)",
      `Listed ${paths.length} notes${folder && ` in ${folder}`}`,
    );
  },
};

const searchNotes: AiTool<{ query: string; includeLibrary: boolean }> = {
  name: "search_notes",
  // Trimming turns a query of mere blanks into an empty one, which execute refuses.
  parse: (args) => ({
    query: getString(args, "query").trim(),
    includeLibrary: getStrictBool(args, "include_library"),
  }),
  async execute({ query, includeLibrary }, context) {
    // An empty needle would be found at position 0 of every note, so each of them would count as a
    // hit.
    if (query === "") throw new ToolError("Error: empty query.", "Search failed: empty query");
    const hits = await findInNotes(context, query, includeLibrary);
    const summary = `Searched "${query}" — ${hits.length} hit${hits.length === 1 ? "" : "s"}`;
    if (hits.length === 0) {
      const advice = includeLibrary
        ? "."
        : " (library/pack notes were excluded — pass include_library: true to also search them).";
      return succeeded(`No matches for "${query}"${advice}`, summary);
    }
    const entries = hits.map(({ path, snippet }, i) => `${i + 1}. ${path}\n   ${snippet}`);
    return succeeded(entries.join("\n\n"), summary);
  },
};

const openNote: AiTool<{ path: string }> = {
  name: "open_note",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const absolutePath = await resolveStudyPath(context, path, "Open");
    requireMdPathStrict(path, "Open", "opened");
    // Replaces the general wording of the check below, so that the model is sent to the tools that
    // find real paths.
    const advice = `Error: no note exists at "${path}". Search or list first to confirm the path.`;
    await requireFileExists(absolutePath, path, "Open", advice);
    broadcastNavigate({ kind: "note", absolutePath });
    return succeeded(
      `Opened "${path}" in the user's editor. The user can now see this note. Do not also call read_note for it unless they asked you to summarise or quote from it.`,
      `Opened ${path}`,
    );
  },
};

/** What finds notes and tells what they say. */
export const NOTE_READING_TOOLS = defineTools("fs", "read", [
  readNote,
  listNotes,
  searchNotes,
  openNote,
]);

/** The notes below a folder, in the order of the disk. */
function collectNotes(root: string, includeReserved: boolean): Promise<WalkEntry[]> {
  // Names with a leading dot are skipped at any depth, reserved names only where the parent folder
  // is empty: "attachments" is left out, "Topics/attachments" is walked.
  const isIgnored = (name: string, folder: string) =>
    name.startsWith(".") ||
    (!includeReserved && folder === "" && RESERVED_TOP_LEVEL_FOLDERS.has(name));
  return collectFiles(root, ({ ext }) => ext === ".md", { isIgnored });
}

interface Hit {
  path: string;
  snippet: string;
}

/** The first notes that hold the query in any letter case, each with its first place. */
async function findInNotes(
  context: ToolContext,
  query: string,
  includeLibrary: boolean,
): Promise<Hit[]> {
  // Lowered once here and compared with each lowered text, which makes the search blind to letter
  // case.
  const needle = query.toLowerCase();
  const notes = (await collectNotes(context.studyRoot, includeLibrary)).slice(0, VISIT_CAP);
  const hits: Hit[] = [];
  // The number of hits is looked at only between batches: 1200 notes are read from 0, 500 and
  // 1000, and the later batches are skipped once 20 hits are there.
  for (let i = 0; i < notes.length && hits.length < SEARCH_MAX_HITS; i += NOTES_AHEAD) {
    const found = await fanOut(notes.slice(i, i + NOTES_AHEAD), async ({ abs }) => {
      // A failed read becomes an empty text, which can't hold the needle, so one lost note doesn't
      // end the search.
      const text = await readWhileRunning(() => readFile(abs)).catch(() => ""); // it may have gone meanwhile
      const at = text.toLowerCase().indexOf(needle);
      if (at < 0) return [];
      return [{ path: relativeToStudy(context, abs), snippet: cutSnippet(text, at, needle) }];
    });
    hits.push(...found.flat());
  }
  // A batch can overshoot: 15 hits and then 30 more make 45, of which 20 are kept.
  return hits.slice(0, SEARCH_MAX_HITS);
}

function cutSnippet(text: string, at: number, needle: string): string {
  // For a needle of 5 characters at 100 in a text of 300, the cut runs from 20 to 185 and gets an
  // ellipsis on both sides. At 30 it would start at 0, without the first ellipsis.
  const start = Math.max(0, at - SEARCH_SNIPPET_RADIUS);
  const end = Math.min(text.length, at + needle.length + SEARCH_SNIPPET_RADIUS);
  // Line breaks become blanks, as each hit takes one line for its path and one for its snippet.
  const words = text.slice(start, end).replace(/\s+/g, " ").trim();
  return `${start > 0 ? "…" : ""}${words}${end < text.length ? "…" : ""}`;
}
