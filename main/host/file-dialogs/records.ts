import type { DialogFilter } from "../../../shared/study";

/** A dialog that asks for files or folders. The choice is a list of absolute paths. */
export interface FileDialogRequest {
  kind: "file-dialog";
  /** What it asks for: one folder, one or more existing files, or a place for a new file. */
  purpose: "folder" | "files" | "save";
  title: string;
  /** The kinds of files to choose from; none means all. */
  filters: DialogFilter[];
  /**
   * What a new file is called unless the person says otherwise. Where a folder is asked for, the dialog
   * begins with making one of that name; empty, it doesn't.
   */
  proposedName: string;
  /** The folder it opens with. */
  folder: Folder;
}

/** What a file dialog asks the host while it shows. */
export interface FileQuestions {
  listPlaces(): Promise<Place[]>;
  /**
   * Follows a path as a person types it: "~" is the home folder, and what isn't absolute begins in
   * the folder shown.
   */
  follow(path: string, from: string): Promise<Destination>;
  /** Makes a folder and goes there. */
  makeFolder(name: string, parent: string): Promise<Destination>;
}

export type Destination =
  | { kind: "folder"; folder: Folder }
  /** A file, or a free place for one in a folder that is there. */
  | { kind: "file"; path: string; exists: boolean; isWritable: boolean };

export interface Folder {
  path: string;
  /** The folders that lead here, from the home folder or the disk down to the folder itself. */
  way: FolderLink[];
  /** Without hidden ones, in no order. */
  entries: FolderEntry[];
  /** Why the entries can't be read, in words for the person. */
  problem: string | null;
}

export interface FolderLink {
  name: string;
  path: string;
}

export interface FolderEntry {
  name: string;
  isFolder: boolean;
  /** In bytes. */
  size: number;
  /** In milliseconds since the epoch. */
  modifiedAt: number;
}

/** A folder that many people go to. */
export interface Place extends FolderLink {
  kind: "home" | "documents" | "desktop" | "downloads" | "cloud" | "disk";
}
