import { randomUUID } from "node:crypto";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import packageFile from "../../package.json";
import { appFolders } from "./folders";

/** Where each start is counted. Empty, as it is unless somebody sets it, nothing is ever sent. */
const TELEMETRY_ENDPOINT = process.env.QUILLMARSH_TELEMETRY_ENDPOINT ?? "";
const TIMEOUT_MS = 4000;
const UUID_RE = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i;

interface TelemetryPing {
  installId: string;
  version: string;
  platform: string;
  arch: string;
}

/** Counts this start, once and without a name. Nobody hears of a failure. */
export async function sendTelemetryPing(endpoint = TELEMETRY_ENDPOINT): Promise<void> {
  if (endpoint === "" || process.env.QUILLMARSH_DEV) return;
  const ping: TelemetryPing = {
    installId: readOrCreateInstallId(),
    version: packageFile.version,
    platform: process.platform,
    arch: process.arch,
  };
  try {
    const response = await fetch(endpoint, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(ping),
      redirect: "manual", // it goes to the address that was set, and to no other
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    await response.body?.cancel();
  } catch {
    // The next start is counted again.
  }
}

/** Tells this installation from others, and says nothing about the person. */
export function readOrCreateInstallId(): string {
  const path = join(appFolders().userData, "install-id");
  try {
    const stored = readFileSync(path, "utf8").trim();
    if (UUID_RE.test(stored)) return stored;
  } catch {
    // There is none yet.
  }
  const installId = randomUUID();
  try {
    rmSync(path, { force: true }); // written over, it would stay readable to whom it was before
    writeFileSync(path, installId, { mode: 0o600, flag: "wx" });
  } catch {
    // This start has an id all the same.
  }
  return installId;
}
