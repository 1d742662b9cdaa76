import type { LeftSidebarPanel, PaneNode } from "./workspace";

/** Folders at a study's root whose notes the window's lists leave out. */
export const UNLISTED_FOLDERS = ["locations", "recordings", "attachments"];

/** One entry of a study's tree: a folder, or a note. */
export interface StudyTreeNode {
  kind: "dir" | "file";
  name: string;
  /** Absolute. For the root exactly the path that was asked for. */
  path: string;
  /** In milliseconds since the epoch, 0 when it can't be read. */
  createdAt: number;
  /** Present on every folder, empty for an empty one. */
  children?: StudyTreeNode[];
}

export interface FileReadResult {
  path: string;
  /** `null` when the file could not be read. */
  content: string | null;
}

export interface DialogFilter {
  name: string;
  /** Without the dot; "*" stands for all files. */
  extensions: string[];
}

export interface SaveBytesRequest {
  bytes: Uint8Array;
  defaultFileName: string;
  title?: string;
  filters?: DialogFilter[];
}

export interface StarterStudyResult {
  rootPath: string;
  startFilePath: string;
}

export interface TopicRenameResult {
  newPath: string;
  updatedNotes: number;
  renamedFiles: number;
}

export interface TopicReconcileResult {
  renamedFiles: number;
  updatedNotes: number;
}

export type AttachmentKind = "image" | "pdf" | "audio" | "video";

export interface WriteAttachmentRequest {
  studyPath: string;
  relPath: string;
  bytes: Uint8Array;
}

export interface CopyAttachmentRequest {
  studyPath: string;
  relPath: string;
  sourceAbsolutePath: string;
}

/** A file on its way into the study, in pieces: a recording, or the copy of a large file. */
export interface GrowingFileRef {
  studyPath: string;
  /** Its own folder and its name: "audio-…/Recording.webm". Such a folder begins with what it is. */
  id: `${"audio" | "video" | "copy"}-${string}/${string}`;
}

export interface WriteGrowingFileRequest extends GrowingFileRef {
  /** Where the bytes begin in the file. What lay behind is cut off. */
  position: number;
  bytes: Uint8Array;
}

/** Where the page's own origin takes the pieces of large files. */
export const GROWING_FILE_PREFIX = "/growing-file/";

/** Where the page posts a piece that begins at `position`. */
export function growingFileAddress({ studyPath, id }: GrowingFileRef, position: number): string {
  const [study, file] = [studyPath, id].map(encodeURIComponent);
  return `${GROWING_FILE_PREFIX}?studyPath=${study}&id=${file}&position=${position}`;
}

export interface KeepGrowingFileRequest extends GrowingFileRef {
  /** The wanted place in the study. */
  relPath: string;
}

/** A recording that has no place in the study yet. */
export interface LeftRecording extends Pick<GrowingFileRef, "id"> {
  /** Whether it has just been written to. */
  isGrowing: boolean;
}

export interface PickedAttachment {
  name: string;
  absolutePath: string;
}

export interface StudyAttachment {
  name: string;
  /** Relative to the study, with "/" between the segments. */
  relPath: string;
  kind: AttachmentKind;
  sizeBytes: number;
  modifiedAt: number;
}

/** The manual order of a study's folders: relative folder path ("" is the root) to child names. */
export type FileOrder = Record<string, string[]>;

/** The saved arrangement of a study's tabs and panes. */
export interface PersistedWorkspace {
  version: 2;
  root: PaneNode;
  activeGroupId: string;
  leftSidebarOpen: boolean;
  rightSidebarOpen: boolean;
  leftSidebarPanel?: LeftSidebarPanel;
}

export interface RecentStudy {
  name: string;
  path: string;
  lastOpenedAt: number;
  /** With `dev` the folder's identity, by which a moved or renamed study is found again. */
  inode?: number;
  dev?: number;
  /** Where the folder was before it got its present name. */
  formerPath?: string;
  /** Present and true only while the folder can't be found. */
  missing?: boolean;
}
