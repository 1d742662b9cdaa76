import { type ChildProcessByStdio, spawn } from "node:child_process";
import type { Readable } from "node:stream";
import { isProgramQuitting, onQuit } from "../frame/quitting";

/** An engine's program at work. Its input is closed; who starts it reads what it says. */
export type EngineProcess = ChildProcessByStdio<null, Readable, Readable>;

const running = new Set<EngineProcess>();

// None may outlive this program, as it would keep gigabytes of memory.
onQuit(() => killAll("SIGTERM"));
process.on("exit", () => killAll("SIGKILL"));

function killAll(signal: NodeJS.Signals): void {
  for (const child of running) child.kill(signal);
}

export function startProcess(
  path: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
): EngineProcess {
  if (isProgramQuitting()) throw new Error("Quillmarsh is closing.");
  const child = spawn(path, args, { env, stdio: ["ignore", "pipe", "pipe"], windowsHide: true });
  running.add(child);
  for (const event of ["close", "error"]) child.once(event, () => running.delete(child));
  child.stdout.setEncoding("utf8");
  child.stderr.setEncoding("utf8");
  return child;
}

/**
 * The exit code once the program has ended and all that it said was read; `null` when a signal ended
 * it. Fails with the system's words when it could not be started.
 */
export function endOf(child: EngineProcess): Promise<number | null> {
  return new Promise((resolve, reject) => {
    child.once("close", resolve);
    child.once("error", reject);
  });
}
