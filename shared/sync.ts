export interface SyncSignInRequest {
  serverUrl: string;
  email: string;
  password: string;
}

export type SyncSignInResult = { ok: true } | { ok: false; error: string };

export interface SyncAuthState {
  signedIn: boolean;
  /** `null` when signed out, or when the service did not tell it. */
  email: string | null;
  serverUrl: string | null;
}

/** How one study syncs; kept in the study's hidden folder. */
export interface SyncStudyConfig {
  enabled: boolean;
  /** The remote study that the folder is linked to. */
  studyId: string | null;
  /** Address of the socket that brings note events. */
  syncServerUrl: string | null;
  apiBaseUrl: string | null;
  /** Tells this folder's changes from those of other devices. */
  deviceId: string;
  lastPullCursor: string | null;
}

export interface SyncEnableOptions {
  /** The remote study to link to; left out, the one linked before. */
  studyId?: string;
  /** Make a remote study when there is none to link to. */
  createRemote?: boolean;
}

export type SyncEnableResult = { ok: true; studyId: string } | { ok: false; error: string };

export interface UploadResult {
  ok: boolean;
  uploaded: number;
  failed: number;
  errors: SyncNoteError[];
}

export interface PullResult {
  ok: boolean;
  downloaded: number;
  failed: number;
  errors: SyncNoteError[];
}

export interface SyncNoteError {
  /** Relative to the study; empty when the failure is not about one note. */
  path: string;
  message: string;
}

/** One study of the account, as the list of remote studies shows it. */
export interface RemoteStudyItem {
  id: string;
  name: string;
  noteCount: number;
  /** The service's time, as it writes it. */
  updatedAt: string;
}

export interface SyncStatus {
  phase: "idle" | "connecting" | "connected" | "offline" | "error";
  /** The service's time of the last note pushed or pulled. */
  lastSyncedAt: string | null;
  pendingPushes: number;
  pendingPulls: number;
  /** Conflict copies made since sync started. */
  conflictCount: number;
  errorMessage: string | null;
}

export interface SyncEvent {
  studyRoot: string;
  type:
    | "pushed"
    | "pulled"
    | "conflict"
    | "error"
    /** What the person should know, while sync goes on. */
    | "notice"
    | "connecting"
    | "connected"
    | "disconnected";
  /** The note concerned, relative to the study. */
  path?: string;
  /** For "error" and "notice" the message, for "conflict" the copy's path relative to the study. */
  detail?: string;
  /** With an error after which sync doesn't go on until the person does something. */
  needsPerson?: true;
}

/** A note and the copies that conflicts left beside it. All paths are relative to the study. */
export interface ConflictGroup {
  /** The note may no longer exist. */
  originalPath: string;
  copies: ConflictCopy[];
}

export interface ConflictCopy {
  path: string;
  fromDevice: string;
  /** As the copy's name has it: UTC, with "-" in place of ":". */
  createdAt: string;
}

/** "Mine" is the text of the conflict copy, "theirs" that of the note. */
export type ConflictChoice = "keep-mine" | "keep-theirs" | "keep-both";
