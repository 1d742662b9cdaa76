import { isRecord } from "../../shared/settings";
import { authedFetch, type SyncCredentials } from "./account";
import { ApiError, readJson } from "./service-error";

export interface RemoteStudy {
  id: string;
  name: string;
  noteCount?: number;
  /** The service's time, as it writes it; likewise below. */
  updatedAt: string;
}

export interface RemoteNote {
  /** Relative to the study, with "/" between the segments. */
  path: string;
  content: string;
  contentHash: string;
  updatedAt: string;
}

interface NotesPage {
  notes: RemoteNote[];
  /** None on the last page. */
  nextCursor?: string | null;
}

interface PushedNote {
  content: string;
  /** The hash of the text that is expected to be there; `null` for none. */
  baseHash: string | null;
  deviceId: string;
  /** When the file was changed: a UTC date and time with milliseconds. */
  mtime: string;
}

type PushNoteResult =
  | { ok: true; serverUpdatedAt: string }
  | {
      ok: false;
      conflict: true;
      /** What is there instead. A note that was deleted has none of these. */
      serverContent?: string;
      serverContentHash?: string;
      serverUpdatedAt?: string;
    };

export async function listStudies(creds: SyncCredentials): Promise<RemoteStudy[]> {
  const reply = await request(creds, "listStudies", "/api/studies");
  const answer = (await readJson(reply)) as { studies?: RemoteStudy[] } | null | undefined;
  return assertList(answer?.studies ?? [], reply, "listStudies");
}

export class StudyGoneError extends Error {
  constructor() {
    super("The sync service doesn't have this study any more.");
  }
}

/** Fails unless the service answers and has this study. */
export async function assertServiceHasStudy(
  creds: SyncCredentials,
  studyId: string,
): Promise<void> {
  const studies = await listStudies(creds);
  if (studies.some(({ id }) => id === studyId)) return;
  throw new StudyGoneError();
}

export async function createStudy(creds: SyncCredentials, name: string): Promise<RemoteStudy> {
  const body = JSON.stringify({ name });
  const reply = await request(creds, "createStudy", "/api/studies", { method: "POST", body });
  const study = (await readJson(reply)) as RemoteStudy | null | undefined;
  if (typeof study?.id !== "string") throw new ApiError("createStudy failed", reply.status, "");
  return study;
}

/** One page of a study's notes: the first one, or the one that a cursor leads to. */
export async function listNotes(
  creds: SyncCredentials,
  studyId: string,
  cursor?: string,
): Promise<NotesPage> {
  const query = cursor === undefined ? "" : `?since=${encodeURIComponent(cursor)}`;
  const reply = await request(creds, "listNotes", notesPath(studyId) + query);
  const page = (await readJson(reply)) as NotesPage | null | undefined;
  // Taken for an empty list, it would have notes deleted here.
  return { ...page, notes: assertList(page?.notes, reply, "listNotes") };
}

export async function getNote(
  creds: SyncCredentials,
  studyId: string,
  path: string,
): Promise<RemoteNote | null | undefined> {
  const reply = await request(creds, "getNote", notePath(studyId, path));
  return (await readJson(reply)) as RemoteNote | null | undefined;
}

export async function pushNote(
  creds: SyncCredentials,
  studyId: string,
  path: string,
  note: PushedNote,
): Promise<PushNoteResult> {
  const reply = await authedFetch(creds, notePath(studyId, path), {
    method: "PUT",
    body: JSON.stringify(note),
  });
  if (reply.status === 409) {
    return { ...((await readJson(reply)) as object), ok: false, conflict: true };
  }
  await assertOk(reply, "pushNote");
  return { ...((await readJson(reply)) as { serverUpdatedAt: string }), ok: true };
}

export async function deleteNote(
  creds: SyncCredentials,
  studyId: string,
  path: string,
  { baseHash, deviceId }: Pick<PushedNote, "baseHash" | "deviceId">,
): Promise<unknown> {
  const device = encodeURIComponent(deviceId);
  const base = encodeURIComponent(baseHash ?? "");
  const address = `${notePath(studyId, path)}?deviceId=${device}&baseHash=${base}`;
  return readJson(await request(creds, "deleteNote", address, { method: "DELETE" }));
}

async function request(
  creds: SyncCredentials,
  operation: string,
  path: string,
  options?: { method: string; body?: string },
): Promise<Response> {
  const reply = await authedFetch(creds, path, options);
  await assertOk(reply, operation);
  return reply;
}

async function assertOk(reply: Response, operation: string): Promise<void> {
  if (!reply.ok) throw new ApiError(`${operation} failed`, reply.status, await reply.text());
}

/** Fails unless a service has answered with a list of records. */
function assertList<Item>(list: Item[] | undefined, reply: Response, operation: string): Item[] {
  if (Array.isArray(list) && list.every(isRecord)) return list;
  throw new ApiError(`${operation} failed`, reply.status, "");
}

function notesPath(studyId: string): string {
  return `/api/studies/${encodeURIComponent(studyId)}/notes`;
}

/** The whole way to a note is one segment here. */
function notePath(studyId: string, path: string): string {
  return `${notesPath(studyId)}/${encodeURIComponent(path)}`;
}
