import type { Api } from "../../../shared/bridge-contract";
import { Store } from "../../stores/store";

/** The version of the program that has been downloaded and waits for the next start. */
export const downloadedVersion = new Store<string | null>(null);

/** Hears of a downloaded update, until the returned function is called. */
export function followUpdates(updater: Pick<Api["updater"], "onEvent">): () => void {
  return updater.onEvent(({ event, payload }) => {
    if (event !== "update-downloaded") return;
    const version = typeof payload === "object" ? payload?.version : undefined;
    downloadedVersion.setState(version || "new version");
  });
}
