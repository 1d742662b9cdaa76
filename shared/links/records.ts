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

/** The link index as it crosses to the window: each map as its list of keys and values. */
export interface LinkIndexSnapshot {
  fileMeta: [path: string, meta: FileMeta][];
  backlinks: [path: string, links: LinkRef[]][];
  tagMap: [tag: string, paths: string[]][];
}
