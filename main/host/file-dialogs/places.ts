import { readdir, stat } from "node:fs/promises";
import { homedir, userInfo } from "node:os";
import { basename, join } from "node:path";
import { isSilent, lookBriefly } from "../../frame/first-look";
import { documentsFolder, ICLOUD_NAME, iCloudFolder, personalFolder } from "../../frame/folders";
import type { Place } from "./records";

/** The folders that a person is likely to want, as far as they exist. */
export async function listPlaces(): Promise<Place[]> {
  const home: Place = { kind: "home", name: "Home", path: homedir() };
  const others: Place[] = [
    folderPlace("documents", await documentsFolder()),
    folderPlace("desktop", await personalFolder("Desktop")),
    folderPlace("downloads", await personalFolder("Downloads")),
    { kind: "cloud", name: ICLOUD_NAME, path: iCloudFolder() },
    ...(await listDisks()),
  ];
  const places = new Map([[home.path, home]]);
  for (const place of others) {
    // Where the system has no folder of its own for a purpose, it names the home folder.
    if (!places.has(place.path) && (await isThere(place.path))) places.set(place.path, place);
  }
  return Array.from(places.values());
}

/** Whether there is such a folder. Where a disk doesn't answer there is one: what is missing says so at once. */
async function isThere(path: string): Promise<boolean> {
  const stats = await lookBriefly(path);
  if (stats === undefined) return isSilent(path);
  return stats?.isDirectory() ?? false;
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
  const devices = await Promise.all(places.map(async ({ path }) => (await lookBriefly(path))?.dev));
  return places.filter((_place, i) => devices[i] !== device);
}
