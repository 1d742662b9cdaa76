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
  fileMeta: Map<string, FileMeta>;
  /** The links that lead to a path, in the order of the files that hold them. */
  backlinks: Map<string, LinkRef[]>;
  /** The notes that carry a tag, in the order of the tree. */
  tagMap: Map<string, string[]>;
}

/** The link index as the window gets it: each map as its list of keys and values. */
export interface LinkIndexSnapshot {
  fileMeta: [path: string, meta: FileMeta][];
  backlinks: [path: string, links: LinkRef[]][];
  tagMap: [tag: string, paths: string[]][];
}

/** A piece of a snapshot on its way to the window: what it doesn't know yet of one of the lists. */
export interface LinkIndexPortion {
  list: keyof LinkIndexSnapshot;
  /** All keys of the list in their order, unless the window has them like this. */
  keys: string[] | null;
  /** Those entries that are new or say something else. */
  entries: [key: string, value: unknown][];
}
