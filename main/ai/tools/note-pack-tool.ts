/*
 * Creates several linked notes in one call and can open one of them afterwards. Running and
 * previewing share preparePack, which resolves the paths, refuses a faulty pack as a whole and
 * gathers warnings about links. Only after that does `execute` write the notes, one by one and
 * each in its own turn. From then on nothing is undone: a note that fails is reported, and those
 * already created stay.
 */
import { resolveLink } from "../../../shared/links/note-index";
import { parseWikilinks } from "../../../shared/links/note-text";
import { basename, noteName, stripMarkdownExt, toSlashes } from "../../../shared/paths";
import { broadcastNavigate } from "../../frame/window-requests";
import { broadcastFileContentChanged } from "../../notes/content-changes";
import { inTurn } from "../../notes/turns";
import { exists } from "../../study/real-places";
import { getArray, getString } from "./arguments";
import { findNote } from "./note-changes";
import {
  type AiTool,
  succeeded,
  type ToolArguments,
  type ToolContext,
  ToolError,
} from "./registry";
import {
  createNoteFile,
  relativeToStudy,
  requireFileMissing,
  requireVisible,
  resolveStudyPath,
  safeJoinForPreview,
} from "./study-paths";

const PREFIX = "Create pack";
/** How many links of a note its preview names. */
const MAX_PREVIEW_LINKS = 5;

interface PackCall {
  notes: { path: string; body: string }[];
  openPath?: string;
}

/**
 * `path` is as the model gave it and serves for messages and for matching links; `abs` tells which
 * file is meant and serves for writing and comparing.
 */
interface PreparedNote {
  path: string;
  body: string;
  abs: string;
  /** The targets of its links, as written. */
  links: string[];
}

interface PreparedPack {
  notes: PreparedNote[];
  /** The note to open afterwards. */
  openAbs: string | null;
  warnings: string[];
}

export const createNotePack: AiTool<PackCall> = {
  name: "create_note_pack",
  parse(args) {
    // When no list is given this becomes an empty one, which preparePack then refuses with its own
    // message.
    const notes = (getArray(args, "notes") ?? []).map((item) => {
      const note = (item ?? {}) as ToolArguments; // of any type: then it has neither
      return { path: getString(note, "path"), body: getString(note, "body") };
    });
    // A blank path counts as none, so "  " asks for nothing to be opened.
    return { notes, openPath: getString(args, "open_path").trim() || undefined };
  },
  async execute(call, context) {
    const { notes, openAbs, warnings } = await preparePack(call, context);
    const failures: string[] = [];
    for (const { path, abs, body } of notes) {
      // Caught for each note, so that one failure doesn't keep the rest from being written.
      try {
        await inTurn(abs, () => createNoteFile(abs, body));
        broadcastFileContentChanged(abs);
      } catch (error) {
        failures.push(`${path}: ${(error as Error).message}`);
      }
    }
    const created = notes.length - failures.length;
    let result = `Created ${created} of ${notes.length} notes.`;
    // A pack that is only partly there is not opened, even if the note to open was created.
    if (openAbs !== null && failures.length === 0) {
      broadcastNavigate({ kind: "note", absolutePath: openAbs });
      result += ` Opened "${relativeToStudy(context, openAbs)}".`;
    }
    if (warnings.length > 0) result += ` Warnings: ${warnings.join(" ")}`;
    if (failures.length === 0) return succeeded(result, `Created ${created} notes`);
    // Not `ok`, though some notes may exist now. With one failure among three the summary reads
    // "Created 2/3 notes (1 failed)", and the result names the failed path and its error.
    return {
      ok: false,
      result: `${result} Failed ${failures.length}: ${failures.join("; ")}`,
      summary: `Created ${created}/${notes.length} notes (${failures.length} failed)`,
    };
  },
  async preview(call, context) {
    // Whether a note exists already is told when the pack is written.
    return { preview: renderPreview(await preparePack(call, context, { allowExisting: true })) };
  },
};

/** Tests the whole pack, and fails before any of it is written. */
async function preparePack(
  { notes: asked, openPath }: PackCall,
  context: ToolContext,
  { allowExisting = false } = {},
): Promise<PreparedPack> {
  if (asked.length === 0) {
    throw new ToolError(
      "Error: notes must contain at least one note.",
      `${PREFIX} failed: empty notes`,
    );
  }
  const notes: PreparedNote[] = [];
  for (const { path, body } of asked) {
    const { absolutePath: abs } = await findNote(context, path, PREFIX);
    requireVisible(context, abs, path, PREFIX);
    // Compares resolved paths, so two spellings that lead to the same file count as duplicates.
    if (notes.some((note) => note.abs === abs)) {
      throw new ToolError(
        `Error: duplicate note path "${path}" in this pack.`,
        `${PREFIX} failed: duplicate path`,
      );
    }
    if (!allowExisting) await requireFileMissing(abs, path, PREFIX);
    notes.push({ path, body, abs, links: parseWikilinks(body).map(({ target }) => target) });
  }
  // Waits until the loop is done, because a note may link to one that comes later in the pack.
  const warnings = await collectLinkWarnings(notes, context);
  return { notes, openAbs: await resolveOpenPath(openPath, notes, context), warnings };
}

/**
 * Tells of links that lead nowhere. One that names a note of the pack by a wrong path fails: it would
 * lead nowhere once the pack is there, or to another note.
 */
async function collectLinkWarnings(notes: PreparedNote[], context: ToolContext): Promise<string[]> {
  // These paths are matched with their case, while the names further down are compared in lower
  // case.
  const paths = new Set(notes.map(({ path }) => normalizeLinkPath(path)));
  const warnings: string[] = [];
  for (const { path, links } of notes) {
    for (const target of links) {
      const link = normalizeLinkPath(target);
      if (paths.has(link)) continue;
      const name = basename(link).toLowerCase();
      const [namesake, ...others] = notes.filter(
        (note) => noteName(note.path).toLowerCase() === name,
      );
      // Say the pack has only "People/Ruth.md" by that name. [[People/Ruth]] was passed above,
      // [[ruth]] passes here as a bare name, and [[Places/Ruth]] throws. If two notes of the pack
      // share the name, it is ambiguous, and the link is looked up in the study instead.
      if (namesake && others.length === 0) {
        if (!link.includes("/")) continue;
        throw new ToolError(
          `Error: "${path}" links to "${target}", but this pack creates "${namesake.path}". Update the wikilink target to the created path or change the note path.`,
          `${PREFIX} failed: mismatched internal link`,
        );
      }
      if (await targetExistsInStudy(target, context)) continue;
      // Only a warning, since a link may point to a note that is yet to be written.
      warnings.push(`"${path}" links to unresolved [[${target}]].`);
    }
  }
  return warnings;
}

async function targetExistsInStudy(target: string, context: ToolContext): Promise<boolean> {
  const link = normalizeLinkPath(target);
  // The bare path finds files that aren't Markdown, such as an image; the second finds a note
  // linked without its ending.
  for (const path of [link, `${link}.md`]) {
    const absolutePath = await safeJoinForPreview(context, path);
    if (absolutePath !== null && (await exists(absolutePath))) return true;
  }
  const { links } = context.graph;
  // Finds notes that a link names without their folder. While the graph has no links yet, the
  // answer is no, so such a link brings a warning.
  return links !== null && resolveLink(target, context.studyRoot, links.notes) !== null;
}

/** A path as links have it. */
function normalizeLinkPath(path: string): string {
  // Trimmed first, so that the ending is the last thing in the path when it is stripped.
  return stripMarkdownExt(toSlashes(path.trim()));
}

/** `null` when the path leads to no note of the pack. */
async function resolveOpenPath(
  openPath: string | undefined,
  notes: PreparedNote[],
  context: ToolContext,
): Promise<string | null> {
  if (openPath === undefined) return null;
  // A path that can't be resolved becomes `null`, which equals no note's path. The pack is then
  // created without opening anything, and no error is raised.
  const abs = await resolveStudyPath(context, openPath, PREFIX, "open_path").catch(() => null);
  return notes.some((note) => note.abs === abs) ? abs : null;
}

function renderPreview({ notes, openAbs, warnings }: PreparedPack): string {
  const lines = [`Create ${notes.length} connected note${notes.length === 1 ? "" : "s"}:`];
  for (const { path, body, links } of notes) {
    const named = links.slice(0, MAX_PREVIEW_LINKS).map((target) => `[[${target}]]`);
    // Seven links show as five and "+2 more". A target linked twice is listed and counted twice.
    if (links.length > MAX_PREVIEW_LINKS) named.push(`+${links.length - MAX_PREVIEW_LINKS} more`);
    const list = named.length > 0 ? ` - links: ${named.join(", ")}` : "";
    lines.push(`- ${path} (${body.length} chars)${list}`);
  }
  const opened = notes.find(({ abs }) => abs === openAbs);
  if (opened) lines.push("", `Open after create: ${opened.path}`);
  if (warnings.length > 0) lines.push("", "Warnings:", ...warnings.map((text) => `- ${text}`));
  return lines.join("\n");
}
