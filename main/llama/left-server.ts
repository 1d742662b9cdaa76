import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { isRecord } from "../../shared/settings";
import { forgetRecord, readRecord, writeRecord } from "../frame/records";

const RECORD = "llama-server.json";

/** Names the running server, so that the next start finds it if this program is killed. */
export function recordServer(pid: number, options: readonly string[]): Promise<void> {
  return writeRecord(RECORD, { pid, options: options.join(" ") });
}

/**
 * Ends the server that an earlier run has left behind, as it would keep gigabytes of memory. By now its
 * number may be another program's: only one that was started with the same port and options is ours.
 */
export async function endLeftServer(): Promise<void> {
  const record = await readRecord(RECORD);
  if (!isRecord(record)) return;
  await forgetRecord(RECORD);
  const { pid, options } = record;
  if (typeof pid !== "number" || typeof options !== "string" || options === "") return;
  // On Windows there is no `ps`, and no need for it: there the system ends a program with its parent.
  const ps = promisify(execFile)("ps", ["-ww", "-o", "args=", "-p", String(pid)]);
  const { stdout } = await ps.catch(() => ({ stdout: "" })); // it fails when no such program runs
  if (stdout.trimEnd().endsWith(options)) process.kill(pid, "SIGKILL");
}
