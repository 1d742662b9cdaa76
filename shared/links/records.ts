import type { LastingMap } from "./lasting-map";

export interface Heading {
  /** 1 to 6. */
  level: number;
  text: string;
  /** Counted from 0. */
  line: number;
}

/** One outgoing link as the index keeps it. */
export interface LinkRef {
  /** The note or canvas that holds the link. */
  sourcePath: string;
  /** As written, or the reference of a canvas's verse card. */
  target: string;
  alias: string | null;
  /** The file it leads to, `null` when it leads nowhere. */
  resolvedPath: string | null;
}

/** What one note or canvas says. */
export interface FileMeta {
  links: LinkRef[];
  tags: string[];
  headings: Heading[];
}

/** What the notes and canvases of a study say, and what follows from it. */
export interface LinkIndex {
  /** By path, in the order of the study's tree: folders first, then by name. */
  fileMeta: ReadonlyMap<string, FileMeta>;
  /** The links that lead to a path, in the order of the files that hold them. */
  backlinks: ReadonlyMap<string, LinkRef[]>;
  /** The notes that carry a tag, in the order of the tree. */
  tagMap: ReadonlyMap<string, string[]>;
}

/** A link index that is kept up to date: each change makes a new one. */
export interface LastingLinkIndex extends LinkIndex {
  fileMeta: LastingMap<FileMeta>;
  backlinks: LastingMap<LinkRef[]>;
  tagMap: LastingMap<string[]>;
}

/** The link index as the window gets it: each map as its list of keys and values. */
export interface LinkIndexSnapshot {
  /** The index that the lists are made from, which spares its reader to make it again. */
  index?: LastingLinkIndex;
  fileMeta: [path: string, meta: FileMeta][];
  backlinks: [path: string, links: LinkRef[]][];
  tagMap: [tag: string, paths: string[]][];
}

/** A piece of the index on its way to the window, which finds backlinks and tags by itself. */
export interface LinkIndexPortion {
  /** Every note and canvas in the order of the tree, unless the window has this list. */
  paths: string[] | null;
  /** Files that are new or say something else. */
  files: SentFile[];
}

/** What a file says, in few letters. A `place` stands for the path there in the list of all paths. */
export interface SentFile {
  place: number;
  /** `null` when the file can't be read any more. */
  meta: (Omit<FileMeta, "links"> & { links: SentLink[] }) | null;
}

/** `leadsTo` is a place, or the path of a file that is not among the study's. */
export type SentLink = [target: string, alias: string | null, leadsTo: number | string | null];
