import { readdir, stat } from "node:fs/promises";
import { homedir, userInfo } from "node:os";
import { basename, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { documentsFolder, ICLOUD_NAME, iCloudFolder, personalFolder } from "../../frame/folders";
import type { Place } from "./records";

const PATIENCE_MS = 500;
/** Each holds one of the four threads that all work on files has. */
const MOST_AWAITED = 2;

/** Paths of which it isn't known yet whether they are there. */
const awaited = new Set<string>();

/** The folders that a person is likely to want, as far as they exist. */
export async function listPlaces(): Promise<Place[]> {
  const personal: Place[] = [
    { kind: "home", name: "Home", path: homedir() },
    folderPlace("documents", await documentsFolder()),
    folderPlace("desktop", await personalFolder("Desktop")),
    folderPlace("downloads", await personalFolder("Downloads")),
    { kind: "cloud", name: ICLOUD_NAME, path: iCloudFolder() },
  ];
  const places = new Map<string, Place>();
  for (const place of [...personal, ...(await listDisks())]) {
    // Where the system has no folder of its own for a purpose, it names the home folder.
    if (!places.has(place.path) && (await isThere(place.path))) places.set(place.path, place);
  }
  return Array.from(places.values());
}

/**
 * Whether there is such a folder. Where a network is away, or a disk asleep, that takes up to 20 s, but
 * what isn't there at all says so at once.
 */
async function isThere(path: string): Promise<boolean> {
  if (awaited.has(path)) return true;
  if (awaited.size >= MOST_AWAITED) return false;
  awaited.add(path);
  const answer = isFolder(path).finally(() => awaited.delete(path));
  return Promise.race([answer, sleep(PATIENCE_MS, true, { ref: false })]);
}

function folderPlace(kind: Place["kind"], path: string): Place {
  return { kind, name: basename(path), path };
}

async function listDisks(): Promise<Place[]> {
  if (process.platform === "win32") {
    const letters = Array.from("ABCDEFGHIJKLMNOPQRSTUVWXYZ", (letter) => `${letter}:`);
    return letters.map((name) => ({ kind: "disk", name, path: `${name}\\` }));
  }
  const { username } = userInfo();
  const parents = ["/Volumes", `/run/media/${username}`, `/media/${username}`, "/media", "/mnt"];
  const mounted = await Promise.all(parents.map(listMounted));
  return [{ kind: "disk", name: "Computer", path: "/" }, ...mounted.flat()];
}

/** The folders in which another disk begins. */
async function listMounted(parent: string): Promise<Place[]> {
  const names = await readdir(parent).catch(() => []);
  const device = (await stat(parent).catch(() => null))?.dev;
  const places = names.map((name) => folderPlace("disk", join(parent, name)));
  const devices = await Promise.all(
    places.map(async ({ path }) => (await stat(path).catch(() => null))?.dev ?? device),
  );
  return places.filter((_place, i) => devices[i] !== device);
}

async function isFolder(path: string): Promise<boolean> {
  const stats = await stat(path).catch(() => null);
  return stats?.isDirectory() ?? false;
}
