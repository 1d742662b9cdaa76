import { execFile } from "node:child_process";
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { isRecord } from "../../shared/settings";
import { appFolders } from "../frame/folders";

/** Names the running server, so that the next start finds it if this program is killed. */
export async function recordServer(pid: number, options: readonly string[]): Promise<void> {
  await writeFile(recordPath(), JSON.stringify({ pid, options: options.join(" ") }));
}

/**
 * Ends the server that an earlier run has left behind, as it would keep gigabytes of memory. By now its
 * number may be another program's: only one that was started with the same port and options is ours.
 */
export async function endLeftServer(): Promise<void> {
  const record = await readFile(recordPath(), "utf8").catch(() => null);
  if (record === null) return;
  await rm(recordPath(), { force: true });
  const { pid, options } = readRecord(record);
  if (!pid || !options) return;
  // On Windows there is no `ps`, and no need for it: there the system ends a program with its parent.
  const ps = promisify(execFile)("ps", ["-ww", "-o", "args=", "-p", String(pid)]);
  const { stdout } = await ps.catch(() => ({ stdout: "" })); // it fails when no such program runs
  if (stdout.trimEnd().endsWith(options)) process.kill(pid, "SIGKILL");
}

function readRecord(text: string): { pid?: number; options?: string } {
  try {
    const record: unknown = JSON.parse(text);
    if (!isRecord(record)) return {};
    const { pid, options } = record;
    return typeof pid === "number" && typeof options === "string" ? { pid, options } : {};
  } catch {
    return {}; // cut short by the same crash
  }
}

function recordPath(): string {
  return join(appFolders().userData, "llama-server.json");
}
