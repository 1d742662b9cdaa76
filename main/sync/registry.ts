import type { SyncStatus } from "../../shared/sync";
import { SerialQueues } from "../frame/serial-queues";
import {
  getCachedCreds,
  recallAccount,
  restoreSession,
  SignInNeededError,
  setCachedCreds,
  socketAddressOf,
} from "./account";
import { defaultStatus, SyncEngine } from "./engine";
import { emitEvent } from "./engine-events";
import { DamagedConfigError, readConfig } from "./study-files";

/** By study, as its root was given. Texts that differ name different engines. */
const engines = new Map<string, SyncEngine>();
/** Starts and stops of one engine run one after another. */
const changes = new SerialQueues();
/** Those that the person has opened. */
const openedStudies = new Set<string>();

/**
 * Does nothing for a study that syncs already, has never synced, or belongs to another account. An engine
 * is replaced when it has ended by itself, as notes were lost, or when the folder has another study now.
 */
export function startEngine(studyRoot: string): Promise<void> {
  return changes.run(studyRoot, async () => {
    const config = await readConfig(studyRoot);
    const account = getCachedCreds();
    // The settings may have come with the folder: nothing of this account goes where they lead.
    if (!config || (account && account.apiBaseUrl !== config.apiBaseUrl)) return;
    const present = engines.get(studyRoot);
    if (present && !present.isHalted && present.config.studyId === config.studyId) return;
    await present?.stop();
    const engine = new SyncEngine(studyRoot, config, () => {
      restartIfHalted(studyRoot).catch((error) => console.error("[sync] can't go on", error));
    });
    engines.set(studyRoot, engine);
    await engine.start().catch((error) => {
      engines.delete(studyRoot); // or it could not be started again
      throw error;
    });
  });
}

export function stopEngine(studyRoot: string): Promise<void> {
  return changes.run(studyRoot, async () => {
    await engines.get(studyRoot)?.stop();
    engines.delete(studyRoot);
  });
}

/** Starts the engine anew, with the settings as they are now. */
export async function restartEngine(studyRoot: string): Promise<void> {
  await stopEngine(studyRoot);
  await startEngine(studyRoot);
}

export function getEngineStatus(studyRoot: string): SyncStatus {
  return engines.get(studyRoot)?.getStatus() ?? defaultStatus();
}

/** Begins anew what has ended by itself because notes were lost. */
export async function restartIfHalted(studyRoot: string): Promise<void> {
  if (engines.get(studyRoot)?.isHalted) await restartEngine(studyRoot);
}

export async function stopAllEngines(): Promise<void> {
  const stopped = Array.from(engines.values());
  engines.clear();
  await Promise.allSettled(stopped.map((engine) => engine.stop()));
}

/** Goes on with a study that has been opened, if it syncs, with the account of the last sign-in. */
export async function resumeSync(studyRoot: string): Promise<void> {
  openedStudies.add(studyRoot);
  const config = await readConfig(studyRoot).catch((error) => {
    if (!(error instanceof DamagedConfigError)) throw error;
    emitEvent({ studyRoot, type: "error", detail: error.message, needsPerson: true });
    return null;
  });
  if (!config?.enabled || !config.apiBaseUrl) return;
  if (!getCachedCreds()) {
    // The settings' own socket address could lead anywhere.
    const addresses = [config.apiBaseUrl, socketAddressOf(config.apiBaseUrl)] as const;
    const known = await recallAccount(...addresses);
    const account = (await restoreSession(...addresses)) ?? (await recallAccount(...addresses));
    if (known && !account && !getCachedCreds()) {
      const { message: detail } = new SignInNeededError();
      emitEvent({ studyRoot, type: "error", detail, needsPerson: true });
    }
    if (!getCachedCreds()) setCachedCreds(account);
  }
  if (getCachedCreds()) await startEngine(studyRoot);
}

/** After a sign-in, which may be to another service. */
export async function resumeOpenedStudies(): Promise<void> {
  for (const studyRoot of new Set([...openedStudies, ...engines.keys()])) {
    await stopEngine(studyRoot);
    await resumeSync(studyRoot);
  }
}
