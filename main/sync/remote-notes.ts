import type { SyncCredentials } from "./account";
import { isNotePath } from "./note-paths";
import type { NotesThere, NoteThere } from "./reconcile";
import { assertServiceHasStudy, deleteNote, getNote, listNotes, pushNote } from "./service-client";
import { ApiError } from "./service-error";

interface RemoteNotesOptions {
  studyId: string;
  deviceId: string;
  /** Asked for each request, as the tokens change. */
  getCredentials: () => SyncCredentials;
  /** Hears of paths that the service names and that no note may have here. */
  onRefused?: (path: string) => void;
}

/** The notes of a remote study, as their service tells of them. */
export function openRemoteNotes({
  studyId,
  deviceId,
  getCredentials,
  onRefused,
}: RemoteNotesOptions): NotesThere {
  async function get(path: string): Promise<NoteThere> {
    const note = await ask(path);
    if (note.text !== null) return note;
    // While a service is down, whoever answers in its place says 404 as well.
    await assertServiceHasStudy(getCredentials(), studyId);
    return ask(path);
  }

  async function ask(path: string): Promise<NoteThere> {
    try {
      const note = await getNote(getCredentials(), studyId, path);
      if (note?.path !== path || typeof note.content !== "string") {
        throw new Error("The sync service has answered with something else than this note.");
      }
      return { text: note.content, updatedAt: note.updatedAt };
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 404)) throw error;
      return { text: null, updatedAt: "", lastFromHere: readLastFrom(error.bodyText, deviceId) };
    }
  }

  return {
    async list() {
      const hashes = new Map<string, string>();
      const cursors = new Set<string>();
      let cursor: string | undefined;
      do {
        const page = await listNotes(getCredentials(), studyId, cursor);
        for (const { path, contentHash } of page.notes) {
          if (isNotePath(path)) hashes.set(path, contentHash);
          else onRefused?.(String(path));
        }
        cursor = page.nextCursor ?? undefined;
        if (cursor !== undefined && cursors.has(cursor)) {
          throw new Error("The sync service's list of notes has no end.");
        }
        cursors.add(cursor ?? "");
      } while (cursor !== undefined);
      return hashes;
    },
    get,
    async push(path, { text, mtime }, baseHash) {
      const reply = await pushNote(getCredentials(), studyId, path, {
        content: text,
        baseHash,
        deviceId,
        mtime: new Date(mtime).toISOString(),
      });
      const { serverUpdatedAt = "" } = reply;
      return { text: reply.ok ? text : (reply.serverContent ?? null), updatedAt: serverUpdatedAt };
    },
    async delete(path, baseHash) {
      try {
        await deleteNote(getCredentials(), studyId, path, { baseHash, deviceId });
      } catch (error) {
        if (error instanceof ApiError && [404, 409].includes(error.status)) return get(path);
        throw error;
      }
      return { text: null, updatedAt: "" };
    },
  };
}

/** A service may tell the hash of what it took last from each device, `null` for a deletion. */
function readLastFrom(bodyText: string, deviceId: string): string | null | undefined {
  try {
    return JSON.parse(bodyText)?.lastFromDevices?.[deviceId];
  } catch {
    return undefined;
  }
}
