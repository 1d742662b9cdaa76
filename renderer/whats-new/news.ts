import type { Api } from "../../shared/bridge-contract";
import { compareVersion } from "../../shared/versions";
import { Store } from "../stores/store";

/** The changes that the person has not seen yet. */
export interface News {
  changelog: string;
  sinceVersion: string;
  currentVersion: string;
}

/** They wait here until a study is open and the person has seen them. */
export const unseenNews = new Store<News | null>(null);

/**
 * Finds out what is new since the version that the person used last; `null` when nothing is. A first
 * start and a step back are written down at once, a newer version only when its news have been seen.
 */
export async function checkWhatsNew(
  app: Pick<Api["app"], "getInfo">,
  updater: Pick<Api["updater"], "getLastSeenVersion" | "setLastSeenVersion" | "getChangelog">,
): Promise<News | null> {
  const [{ version }, lastSeen, changelog] = await Promise.all([
    app.getInfo(),
    updater.getLastSeenVersion(),
    updater.getChangelog(),
  ]);
  if (lastSeen === version) return null;
  if (lastSeen === null || compareVersion(lastSeen, version) > 0) {
    await updater.setLastSeenVersion(version);
    return null;
  }
  return { changelog, sinceVersion: lastSeen, currentVersion: version };
}
