import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { EarlierAddress } from "../host/types";
import { atomicWriteJson } from "./atomic-write";
import type { PageServer } from "./page-server";

/** The browser keeps local storage by port, so the page is served at the same one in every start. */
interface StoredPort {
  port: number;
  /** Where the window's local storage still lies, when that is another port. */
  storagePort?: number;
}

/** No outgoing connection ever takes a port of this range, and browsers refuse none of it. */
const FIRST_PORT = 20_000;
const LAST_PORT = 32_767;

/**
 * Starts the page's server at the usual port. When another program has taken that one, it moves to a
 * new port for good, and `earlier` says where the window finds its local storage.
 */
export async function startAtUsualPort(
  userDataFolder: string,
  start: (port: number) => Promise<PageServer>,
): Promise<{ server: PageServer; earlier: EarlierAddress | null }> {
  const file = join(userDataFolder, "port.json");
  const stored = readStoredPort(file);
  const server = await startAtFreePort(start, stored?.port ?? randomPort());
  const { port } = server;
  const storagePort = stored?.storagePort ?? stored?.port ?? port;
  if (!stored) await atomicWriteJson(file, { port });
  if (storagePort === port) return { server, earlier: null };

  if (port !== stored?.port) await atomicWriteJson(file, { port, storagePort });
  return {
    server,
    earlier: {
      origin: `http://127.0.0.1:${storagePort}`,
      onStorageMoved: () => void atomicWriteJson(file, { port }),
    },
  };
}

async function startAtFreePort(
  start: (port: number) => Promise<PageServer>,
  firstChoice: number,
): Promise<PageServer> {
  for (let port = firstChoice; ; port = randomPort()) {
    try {
      return await start(port);
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      // Windows refuses whole ranges that it has set aside.
      if (code !== "EADDRINUSE" && code !== "EACCES") throw error;
    }
  }
}

function randomPort(): number {
  return FIRST_PORT + Math.floor(Math.random() * (LAST_PORT - FIRST_PORT + 1));
}

function readStoredPort(file: string): StoredPort | null {
  try {
    const stored: StoredPort = JSON.parse(readFileSync(file, "utf8"));
    return stored.port >= FIRST_PORT && stored.port <= LAST_PORT ? stored : null;
  } catch {
    return null; // a first start has no file
  }
}
