import { createIpcHandler } from "./ipc";
import { broadcast } from "./windows";

/**
 * What looks for new versions, downloads them by itself and installs them when the program ends. It
 * knows where they come from.
 */
export interface UpdateService {
  on(report: "update-available" | "update-downloaded", hook: (update: Update) => void): void;
  on(report: "error", hook: (error: Error) => void): void;
  checkForUpdates(): Promise<unknown>;
  quitAndInstall(): void;
}

interface Update {
  version?: string;
}

/** Follows the update service, where the program was installed with one. */
export function setupAutoUpdater(service: UpdateService | null): void {
  if (process.env.QUILLMARSH_DEV) return;
  if (!service) {
    // For logs, and not on the stream that scripts read. Who starts the program in a terminal has it from
    // its sources, and expects none.
    if (process.stderr.isTTY) return;
    console.warn("[updater] update-service not installed — skipping auto-update setup");
    return;
  }
  for (const event of ["update-available", "update-downloaded"] as const) {
    service.on(event, (payload) => broadcast("updater:event", { event, payload }));
  }
  service.on("error", (error) => {
    console.error("[updater] error", error);
    broadcast("updater:event", { event: "error", payload: String(error) });
  });
  createIpcHandler("updater:restart", () => service.quitAndInstall());
  service
    .checkForUpdates()
    .catch((error) => console.error("[updater] initial check failed", error));
}
