/*
 * Connects the pages' sync requests to the account, the engines and the transfers, and passes
 * status and events back to the windows. Requests that need the service take the cached account
 * first and answer with a refusal, or an empty list, when there is none. Enabling or uploading
 * compares the service address in a study's settings with the account's, so an id is used just
 * where it was given out. Engines are started or restarted after settings are written or notes are
 * moved, never before.
 */
import { stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { basename } from "../../shared/paths";
import type {
  SyncEnableOptions,
  SyncEnableResult,
  SyncSignInRequest,
  SyncSignInResult,
} from "../../shared/sync";
import { createIpcHandler } from "../frame/ipc";
import { finishBeforeQuit, onQuit } from "../frame/quitting";
import { broadcast, onAllWindowsClosed } from "../frame/windows";
import { getCachedCreds, signIn, signOut, socketAddressOf } from "./account";
import { listConflictsInTree, resolveConflict } from "./conflict-copies";
import { defaultStatus } from "./engine";
import { emitEvent, subscribeEvent, subscribeStatus } from "./engine-events";
import {
  getEngineStatus,
  restartEngine,
  restartIfHalted,
  resumeOpenedStudies,
  startEngine,
  stopAllEngines,
  stopEngine,
} from "./registry";
import { createStudy, listStudies } from "./service-client";
import {
  DamagedConfigError,
  defaultStudyConfig,
  getOrCreateConfig,
  readConfig,
  writeConfig,
} from "./study-files";
import { syncStatesSettled } from "./synced-folders";
import { pullStudy, uploadStudy } from "./transfers";

/**
 * A relative path would be resolved against the folder the process runs in, which has nothing to
 * do with the study.
 */
const WHOLE_PATH_NEEDED = "The study's folder needs its whole path, from the root of the disk.";

/**
 * Call it once: the functions that would end the two subscriptions aren't kept, and a second call
 * would send each status and event to the windows twice.
 */
export function registerSyncHandlers(): void {
  subscribeStatus((studyRoot, status) => broadcast("sync:status", studyRoot, status));
  subscribeEvent((event) => broadcast("sync:event", event));
  // The promise is dropped, so this callback doesn't hold up quitting. What has to be finished
  // first is given to finishBeforeQuit below.
  onQuit(() => void stopAllEngines());
  onAllWindowsClosed(() => void stopAllEngines());
  finishBeforeQuit("sync states", syncStatesSettled);

  createIpcHandler("sync:sign-in", (_sender, request) => signInTo(request));
  createIpcHandler("sync:sign-out", () => signOut());
  createIpcHandler("sync:get-auth-state", () => {
    const account = getCachedCreds();
    // The page gets these three fields, not the account object itself.
    return {
      signedIn: account !== null,
      email: account?.email ?? null,
      serverUrl: account?.apiBaseUrl ?? null,
    };
  });
  createIpcHandler("sync:get-study-config", (_sender, root) => readConfig(root));
  createIpcHandler("sync:enable-sync", (_sender, root, options) => enableSync(root, options));
  createIpcHandler("sync:disable-sync", (_sender, root) => disableSync(root));
  createIpcHandler("sync:initial-upload", (_sender, root) => uploadAll(root));
  createIpcHandler("sync:list-remote-studies", () => listRemoteStudies());
  createIpcHandler("sync:pull-remote-study", (_sender, studyId, folder) => pull(studyId, folder));
  createIpcHandler("sync:get-status", (_sender, root) =>
    root ? getEngineStatus(root) : defaultStatus(),
  );
  createIpcHandler("sync:list-conflicts", (_sender, root) => listConflictsInTree(root));
  createIpcHandler("sync:resolve-conflict", (_sender, root, notePath, copyPath, choice) =>
    resolveConflict(root, notePath, copyPath, choice),
  );
}

async function signInTo(request: SyncSignInRequest | undefined): Promise<SyncSignInResult> {
  const { serverUrl, email, password } = request ?? {}; // untested: a page may send anything
  if (typeof email !== "string" || typeof password !== "string") {
    return { ok: false, error: "invalid credentials payload" };
  }
  try {
    // Every slash at the end goes, so "host//" becomes "host". Studies are matched to the account
    // by comparing this text exactly, and a leftover slash would make one service look like two.
    const apiBaseUrl = String(serverUrl).trim().replace(/\/+$/, "");
    await signIn(apiBaseUrl, socketAddressOf(apiBaseUrl), email, password);
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
  // Not awaited: the page learns of the sign-in at once, and a study that fails to resume is
  // logged without turning the sign-in into a failure.
  resumeOpenedStudies().catch((error) => console.error("[sync] a study can't go on", error));
  return { ok: true };
}

/**
 * Links a folder to a remote study and starts its engine. The checks run from cheap to lasting:
 * account, path and folder come first, then settings, and a study is made at the service last, so
 * a refused call leaves none behind there.
 */
async function enableSync(
  studyRoot: string,
  { studyId, createRemote }: SyncEnableOptions = {},
): Promise<SyncEnableResult> {
  const account = getCachedCreds();
  if (!account) return { ok: false, error: "Not signed in" };
  if (!isAbsolute(studyRoot)) return { ok: false, error: WHOLE_PATH_NEEDED };
  // A mistyped path would make a new study.
  const isFolder = await stat(studyRoot).then(
    (stats) => stats.isDirectory(),
    () => false,
  );
  if (!isFolder) return { ok: false, error: `There is no folder "${studyRoot}".` };
  const config = await getOrCreateConfig(studyRoot).catch((error) => {
    if (studyId === undefined || !(error instanceof DamagedConfigError)) throw error;
    return defaultStudyConfig(); // with the id, nothing of the damaged ones is missed
  });
  // An id of another service would lead nowhere here, or to a study that isn't meant.
  const earlierId = config.apiBaseUrl === account.apiBaseUrl ? config.studyId : null;
  // A given id wins, then the earlier link, then a new study. So with createRemote set and
  // settings that already hold an id of this service, the folder is linked to that study again and
  // no second one is made.
  let linkedId = studyId ?? earlierId;
  if (!linkedId && createRemote) linkedId = (await createStudy(account, basename(studyRoot))).id;
  if (!linkedId) return { ok: false, error: "No remote study selected" };

  const { apiBaseUrl, syncServerUrl } = account;
  const link = { enabled: true, studyId: linkedId, apiBaseUrl, syncServerUrl };
  // The link is spread last to replace the old one, while other settings such as the device id
  // stay. It must be written before the restart, because restartEngine is given nothing but the
  // folder.
  await writeConfig(studyRoot, { ...config, ...link });
  await restartEngine(studyRoot);
  return { ok: true, studyId: linkedId };
}

async function disableSync(studyRoot: string): Promise<void> {
  const config = await readConfig(studyRoot);
  if (!config) return;
  // The study's id is kept, so enabling without an id finds it again, and an upload still works
  // while sync is off. A folder without settings is left as it is.
  await writeConfig(studyRoot, { ...config, enabled: false });
  await stopEngine(studyRoot);
}

async function uploadAll(studyRoot: string) {
  // A refusal has the shape of an upload's result, so the page reads both in the same way. The
  // empty path says that no single note is meant.
  const refuse = (message: string) => ({
    ok: false,
    uploaded: 0,
    failed: 0,
    errors: [{ path: "", message }],
  });
  const account = getCachedCreds();
  if (!account) return refuse("Not signed in");
  const config = await readConfig(studyRoot);
  // The settings may have come with the folder, and another service's study has other notes.
  if (!config?.studyId || config.apiBaseUrl !== account.apiBaseUrl) {
    return refuse("Sync not enabled for this study");
  }
  const result = await uploadStudy({
    studyRoot,
    studyId: config.studyId,
    deviceId: config.deviceId,
    account,
    // Puts the study's folder into the event, since the windows get events of every study through
    // one channel.
    onEvent: (event) => emitEvent({ studyRoot, ...event }),
  });
  // An engine that halted because the service had lost its notes can go on now. This also runs
  // when some notes failed, but not when the upload throws.
  await restartIfHalted(studyRoot);
  return result;
}

async function listRemoteStudies() {
  const account = getCachedCreds();
  if (!account) return [];
  try {
    const studies = await listStudies(account);
    // A study without a note count is shown with 0.
    return studies.map(({ id, name, noteCount = 0, updatedAt }) => ({
      id,
      name,
      noteCount,
      updatedAt,
    }));
  } catch (error) {
    console.error("[sync] list-remote-studies", error);
    // The page gets the same empty list as without an account; the log tells the failure apart.
    return [];
  }
}

async function pull(studyId: string, studyRoot: string) {
  const account = getCachedCreds();
  if (!account || !isAbsolute(studyRoot)) {
    // A missing account is named first, even if the path is wrong too.
    const errors = [{ path: "", message: account ? WHOLE_PATH_NEEDED : "Not signed in" }];
    return { ok: false, downloaded: 0, failed: 1, errors };
  }
  const result = await pullStudy({ studyRoot, studyId, account });
  // The engine starts once the notes are down, so that it doesn't meet a half-filled folder. Notes
  // that failed don't prevent the start.
  await startEngine(studyRoot);
  return result;
}

/**
 * Anything can be thrown, so a value that is no Error is turned into text.
 */
function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
