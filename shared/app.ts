export interface AppInfo {
  version: string;
  platform: string;
  arch: string;
  /** Each of the three is empty when unknown. */
  shellVersion: string;
  browserEngineVersion: string;
  scriptEngineVersion: string;
}

export interface UpdaterEvent {
  event: "update-available" | "update-downloaded" | "error";
  /** The update service's record, whose `version` names the new one; for "error" its text. */
  payload: { version?: string } | string;
}

/** What the back end asks the window to open. */
export type NavigateTarget =
  | { kind: "note"; absolutePath: string }
  | { kind: "chapter"; book: string; chapter: number; translation?: string }
  | { kind: "verse"; book: string; chapter: number; verse: number; translation?: string };

/** A note that the system, or a second launch, asks to open. */
export interface OpenedFile {
  path: string;
  /** The study it lies in, `null` when it lies in none. */
  studyRoot: string | null;
}

/**
 * What a "quillmarsh:" link asks for. As the window gets it, `vault` is the full path of a known
 * study, and a link to any other has become "unknown-study" with `vault` as it was written.
 */
export type DeepLinkRequest =
  | { kind: "open"; vault: string; file: string }
  | { kind: "new"; vault: string; name: string }
  | { kind: "search"; vault: string; q: string }
  | { kind: "bible"; ref: string }
  | { kind: "unknown-study"; vault: string };
