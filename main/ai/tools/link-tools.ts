/*
 * Answers a model's questions about links and tags from the graph in the tool context. A tool that
 * takes a path first resolves it through `findAskedNote`; then each tool asks `isReady` before it
 * queries the graph, and turns the notes found into lines with paths relative to the study. Long
 * lists are cut by `listUpTo`, while the summary keeps the full count. Finding nothing, or an
 * index that isn't ready, is still a successful answer, put in brackets.
 */
import { resolve } from "node:path";
import type { LinkRef } from "../../../shared/links/records";
import { getInt, getString } from "./arguments";
import {
  type AiTool,
  defineTools,
  succeeded,
  type ToolContext,
  ToolError,
  type ToolExecution,
} from "./registry";
import { relativeToStudy, requireMdPathStrict, resolveStudyPath } from "./study-paths";

/**
 * Bounds the lines shown, not the query: of 73 backlinks 50 are listed, and the summary still says
 * 73.
 */
const MAX_BACKLINKS = 50;
const MAX_OUTGOING = 50;
const DEFAULT_DEPTH = 1;
/**
 * Applied while parsing, so the summary names the depth that was used: a request for 9 reads as 4.
 */
const MAX_DEPTH = 4;
const MAX_RELATED = 100;
const MAX_ORPHANS = 100;
const DEFAULT_LIMIT = 10;
const MAX_LIMIT = 50;
const MAX_TAGGED = 100;

/**
 * The path is checked before the index, so a wrong path is reported even while the index isn't
 * ready.
 */
const getBacklinks: AiTool<{ path: string }> = {
  name: "get_backlinks",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const note = await findAskedNote(context, path, "Backlinks", "backlinks");
    // Asked after the `await`, during which another study may have been opened. From here to the
    // query nothing waits, so the answer can't come from another study.
    if (!isReady(context)) return notReady("Backlinks");
    const links = context.graph.getBacklinks(note);
    if (links.length === 0) {
      return succeeded(`(no notes link to "${path}")`, `Backlinks: 0 for ${path}`);
    }
    const lines = links.map(
      (link) => `${relativeToStudy(context, link.sourcePath)} — via ${asWritten(link)}`,
    );
    return succeeded(
      listUpTo(MAX_BACKLINKS, lines, "backlinks"),
      `Backlinks: ${links.length} to ${path}`,
    );
  },
};

const getOutgoingLinks: AiTool<{ path: string }> = {
  name: "get_outgoing_links",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const note = await findAskedNote(context, path, "Outgoing links", "outgoing links");
    if (!isReady(context)) return notReady("Outgoing");
    const links = context.graph.getOutgoing(note);
    if (links.length === 0) {
      return succeeded(`("${path}" contains no [[wikilinks]])`, `Outgoing: 0 from ${path}`);
    }
    const lines = links.map((link) => {
      const { resolvedPath } = link;
      // Links that lead nowhere stay in the list and in the count, so the model can see which are
      // broken.
      const end = resolvedPath === null ? "(unresolved)" : relativeToStudy(context, resolvedPath);
      return `${asWritten(link)} → ${end}`;
    });
    return succeeded(
      listUpTo(MAX_OUTGOING, lines, "links"),
      `Outgoing: ${links.length} from ${path}`,
    );
  },
};

const findRelatedNotes: AiTool<{ path: string; depth: number }> = {
  name: "find_related_notes",
  parse: (args) => ({
    path: getString(args, "path"),
    depth: wholeUpTo(MAX_DEPTH, getInt(args, "depth")) ?? DEFAULT_DEPTH,
  }),
  async execute({ path, depth }, context) {
    const note = await findAskedNote(context, path, "Related", "related notes");
    if (!isReady(context)) return notReady("Related");
    const paths = context.graph.getRelated(note, depth);
    const summary = `Related: ${paths.length} within depth ${depth} of ${path}`;
    if (paths.length === 0) {
      return succeeded(`(no notes within ${depth} hop(s) of "${path}")`, summary);
    }
    return succeeded(listPaths(context, MAX_RELATED, paths, "related notes"), summary);
  },
};

const findOrphanNotes: AiTool = {
  name: "find_orphan_notes",
  parse: () => null,
  async execute(_parsed, context) {
    if (!isReady(context)) return notReady("Orphans");
    const paths = context.graph.getOrphans();
    const summary = `Orphans: ${paths.length}`;
    if (paths.length === 0) {
      return succeeded("(no orphan notes — every note has at least one link)", summary);
    }
    return succeeded(listPaths(context, MAX_ORPHANS, paths, "orphans"), summary);
  },
};

const findHubNotes: AiTool<{ limit: number }> = {
  name: "find_hub_notes",
  parse: (args) => ({ limit: wholeUpTo(MAX_LIMIT, getInt(args, "limit")) ?? DEFAULT_LIMIT }),
  async execute({ limit }, context) {
    if (!isReady(context)) return notReady("Hubs");
    // The limit goes into the query itself, so the list needs no cutting and no note about it.
    // Fewer hubs than asked for may come back.
    const hubs = context.graph.getHubs(limit);
    if (hubs.length === 0) {
      return succeeded("(no hub notes — your study has no resolved links yet)", "Hubs: 0");
    }
    const lines = hubs.map(
      ({ path, degree }) => `${relativeToStudy(context, path)} — ${degree} link(s)`,
    );
    return succeeded(lines.join("\n"), `Hubs: top ${hubs.length}`);
  },
};

const findNotesByTag: AiTool<{ tag: string }> = {
  name: "find_notes_by_tag",
  parse(args) {
    const tag = getString(args, "tag").trim();
    if (tag === "") throw new ToolError("Error: tag is required.", "Tag lookup failed: empty tag");
    return { tag };
  },
  async execute({ tag }, context) {
    if (!isReady(context)) return notReady("Tag lookup");
    // The mark is added for display alone, so "hope" and "#hope" both read "#hope"; the lookup
    // gets the tag as it was given.
    const display = tag.startsWith("#") ? tag : `#${tag}`;
    const paths = context.graph.getByTag(tag);
    const summary = `Tag lookup: ${paths.length} for ${display}`;
    if (paths.length === 0) return succeeded(`(no notes carry ${display})`, summary);
    return succeeded(listPaths(context, MAX_TAGGED, paths, `notes with ${display}`), summary);
  },
};

/** What tells how the notes hang together. */
export const LINK_TOOLS = defineTools("graph", "read", [
  getBacklinks,
  getOutgoingLinks,
  findRelatedNotes,
  findOrphanNotes,
  findHubNotes,
  findNotesByTag,
]);

/**
 * Both checks get the same prefix, so that their failures read alike for one tool. The absolute
 * path returned is what the graph is asked with.
 */
async function findAskedNote(
  context: ToolContext,
  path: string,
  prefix: string,
  wanted: string,
): Promise<string> {
  const absolutePath = await resolveStudyPath(context, path, prefix);
  requireMdPathStrict(path, prefix, `queried for ${wanted}`);
  return absolutePath;
}

/** Whether the notes of this study are known: the person may have opened another one meanwhile. */
function isReady({ graph, studyRoot }: ToolContext): boolean {
  // The `null` test must come first, as the root is read through `links`. `resolve` evens out
  // spellings such as a trailing slash before the two are compared.
  return graph.links !== null && resolve(graph.links.notes.rootPath) === resolve(studyRoot);
}

/** The whole part of a number, no more than `most`; `null` for what is no number from 1 on. */
function wholeUpTo(most: number, value: number): number | null {
  // Callers add their default with `??`. With a most of 4, 3.9 gives 3, 9 gives 4, and 0.5 or
  // `NaN` gives `null`.
  return Number.isFinite(value) && value >= 1 ? Math.min(Math.floor(value), most) : null;
}

/** A link as its note has it, without the heading. */
function asWritten({ target, alias }: LinkRef): string {
  // A missing or empty alias leaves out the bar too: [[Ruth|her]], but [[Ruth]].
  return `[[${target}${alias ? `|${alias}` : ""}]]`;
}

function listPaths(context: ToolContext, most: number, paths: string[], what: string): string {
  const lines = paths.map((path) => relativeToStudy(context, path));
  return listUpTo(most, lines, what);
}

/**
 * Needs all the lines, not a cut list, to name the full number. With a most of 100, 100 lines get
 * no note and 120 end with "truncated at 100 of 120".
 */
function listUpTo(most: number, lines: string[], what: string): string {
  const list = lines.slice(0, most).join("\n");
  if (lines.length <= most) return list;
  return `${list}\n\n[…truncated at ${most} of ${lines.length} ${what}]`;
}

/**
 * Reported as a success because nothing is wrong with the call, which may simply be made again.
 */
function notReady(what: string): ToolExecution {
  return succeeded(
    "(graph index not ready yet — the study just opened. Try again in a moment.)",
    `${what}: not ready`,
  );
}
