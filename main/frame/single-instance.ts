import { createHash } from "node:crypto";
import { chmodSync, lstatSync, mkdirSync, realpathSync, renameSync, rmSync } from "node:fs";
import { createConnection, createServer, type Socket } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { makeFolder } from "./make-folder";

/** How a person, or the system, has started the program. */
export interface Launch {
  /** What stands behind the program's name. */
  args: string[];
  /** Where relative paths among them begin. */
  workingFolder: string;
}

/**
 * What the first launch does with a second one. It returns what the second is to print, `null` for
 * nothing, and fails when the first is about to end: the second then waits for that and starts.
 */
export type SecondLaunchHandler = (launch: Launch) => Promise<string | null>;

/** The first may still be starting, or storing its last writes. */
const FIRST_LAUNCH_TIMEOUT_MS = 30_000;
const RETRY_MS = 100;
/** In bytes, on macOS; Linux takes a few more. */
const LONGEST_SOCKET_PATH = 103;

/**
 * Takes the lock that belongs to a user-data folder, and keeps it until the process ends. The answer
 * is false when another process holds it: that one has taken over, and nothing is left to do here.
 */
export async function enforceSingleInstanceOrQuit(
  userDataFolder: string,
  launch: Launch,
  onSecondLaunch: SecondLaunchHandler,
): Promise<boolean> {
  const path = await lockPath(userDataFolder);
  for (;;) {
    const found = identify(path);
    if (await handOver(userDataFolder, launch)) return false;
    if (found) removeLeftover(path, found);
    if (await listen(path, onSecondLaunch)) return true;
  }
}

/**
 * Hands a launch to the program that runs already for the same user-data folder, and prints what it
 * has to say. The answer is false when none runs.
 */
export async function handOver(userDataFolder: string, launch: Launch): Promise<boolean> {
  const path = await lockPath(userDataFolder);
  const giveUpAt = Date.now() + FIRST_LAUNCH_TIMEOUT_MS;
  while (Date.now() < giveUpAt) {
    try {
      const reply = await ask(path, JSON.stringify(launch), giveUpAt - Date.now());
      if (reply !== "") {
        const message: string | null = JSON.parse(reply);
        if (message !== null) console.log(message);
        return true;
      }
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === "ENOENT" || code === "ECONNREFUSED") return false;
    }
    await sleep(RETRY_MS); // it is about to end
  }
  throw new Error("Quillmarsh runs already but does not answer: please end it and start again.");
}

/** The answer is empty when the program that runs is about to end. */
function ask(path: string, question: string, timeoutMs: number): Promise<string> {
  const socket = createConnection({ path });
  socket.setTimeout(timeoutMs, () => socket.destroy());
  socket.write(`${question}\n`);
  // An earlier version that still runs waits for the end. On Windows that would end the answer, too.
  if (process.platform !== "win32") socket.end();
  return readLine(socket);
}

/** Resolves with what comes up to the end of a line, or of the connection. */
function readLine(socket: Socket): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = "";
    socket.setEncoding("utf8").on("data", (part: string) => {
      text += part;
      if (part.includes("\n")) resolve(text);
    });
    socket.on("end", () => resolve(text));
    socket.on("error", reject);
    socket.on("close", () => resolve(""));
  });
}

/** The answer is false when someone else was quicker. */
function listen(path: string, onSecondLaunch: SecondLaunchHandler): Promise<boolean> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    try {
      const message = await onSecondLaunch(JSON.parse(await readLine(socket)));
      socket.end(JSON.stringify(message));
    } catch {
      socket.end();
    }
  });
  return new Promise((resolve, reject) => {
    server.on("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(false);
      else reject(error);
    });
    server.listen(path, () => {
      // Windows does this by itself.
      if (process.platform !== "win32") process.once("exit", () => rmSync(path, { force: true }));
      resolve(true);
    });
  });
}

/**
 * In the user-data folder, where nobody else can take or block the place. Where its path is too long for a
 * socket's, or its disk knows no rights, and so no sockets, it is a folder of the person's own in /tmp.
 */
export async function lockPath(userDataFolder: string): Promise<string> {
  const isPrivate = await provideOwnFolder(userDataFolder);
  const realFolder = realpathSync.native(userDataFolder);
  const name = createHash("sha256").update(realFolder).digest("hex").slice(0, 20);
  if (process.platform === "win32") return `\\\\.\\pipe\\quillmarsh-${name}`;
  const path = `${realFolder}/running`;
  if (isPrivate && Buffer.byteLength(path) <= LONGEST_SOCKET_PATH) return path;

  // Not `os.tmpdir()`: two terminals of one person may disagree about that.
  const folder = `/tmp/quillmarsh-${process.getuid?.()}`;
  try {
    mkdirSync(folder, { mode: 0o700 });
  } catch {
    // Usually it is there. Whoever can write into it could take the place of the first launch.
    const stats = lstatSync(folder);
    const isPrivate = stats.isDirectory() && (stats.mode & 0o077) === 0;
    if (!isPrivate || stats.uid !== process.getuid?.()) {
      throw new Error(`Others can write into ${folder}: please remove it and start again.`);
    }
  }
  return `${folder}/${name}`;
}

/**
 * What people write, and their settings, are no business of the machine's other accounts. Some disks know
 * no such rights: then the answer is false.
 */
async function provideOwnFolder(folder: string): Promise<boolean> {
  await makeFolder(folder, 0o700);
  try {
    chmodSync(folder, 0o700); // earlier versions made it for everybody
    return true;
  } catch {
    return false;
  }
}

/** Tells a socket from another that takes its place later; `null` when there is none. */
function identify(path: string): string | null {
  if (process.platform === "win32") return null; // a pipe goes with its process
  const stats = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return stats ? `${stats.ino} ${stats.mtimeNs}` : null;
}

/** Removes the socket of a process that crashed. */
function removeLeftover(path: string, leftover: string): void {
  const aside = `${path}.${process.pid}`;
  try {
    renameSync(path, aside);
    if (identify(aside) === leftover) rmSync(aside);
    else renameSync(aside, path); // another launch came first, and listens there by now
  } catch {
    // Another launch has removed it.
  }
}
