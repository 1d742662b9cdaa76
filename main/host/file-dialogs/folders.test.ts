import { mkdir, symlink, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { setAppFolders } from "../../frame/folders";
import { follow, makeFolder, nearestFolder, readFolder } from "./folders";
import { listPlaces } from "./places";

/** The folders of network drives that don't answer. */
const away = vi.hoisted(() => new Set<string>());
vi.mock("node:fs/promises", async (load) => {
  const files = await load<typeof import("node:fs/promises")>();
  const stat = (path: string) => (away.has(path) ? new Promise(() => {}) : files.stat(path));
  return { ...files, stat };
});

let folder: string;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
  await mkdir(join(folder, "Ruth"));
  await writeFile(join(folder, "ark.png"), "12345");
});

test("shows what a person may choose", async () => {
  await writeFile(join(folder, ".hidden"), "");
  await symlink(join(folder, "Ruth"), join(folder, "Link"), "junction");
  await symlink(join(folder, "gone"), join(folder, "Broken link"), "junction");
  const { entries, problem } = await readFolder(folder);
  const shown = entries.map(({ name, isFolder }) => (isFolder ? `${name}/` : name));
  expect(shown.sort()).toEqual(["Link/", "Ruth/", "ark.png"]);
  expect(problem).toBeNull();
});

test("a folder that can't be read says why", async () => {
  const { entries, problem } = await readFolder(join(folder, "gone"));
  expect(entries).toEqual([]);
  expect(problem).toContain("no longer there");
});

test("follows paths as people type them", async () => {
  const from = join(folder, "Ruth");
  const destinationOf = async (typed: string) => {
    const destination = await follow(typed, from);
    return destination.kind === "folder" ? destination.folder.path : destination;
  };
  expect(await destinationOf("..")).toBe(folder);
  expect(await destinationOf("~")).toBe(homedir());
  expect(await destinationOf("~ark")).toMatchObject({ path: join(from, "~ark"), exists: false });
  expect(await destinationOf("../ark.png")).toMatchObject({ exists: true, isWritable: true });
  await expect(follow("gone/ark.png", from)).rejects.toThrow("There is no folder");
});

test.each([
  ["  ", "Name cannot be empty"],
  [".hidden", "Name cannot start with a dot"],
  ["Ruth/Boaz", "Name contains invalid characters"],
  ["Ruth", 'There is something named "Ruth" already'],
])("makes no folder named '%s'", async (name, message) => {
  await expect(makeFolder(name, folder)).rejects.toThrow(message);
});

test("begins nearby when the last folder has gone, and offers each place once", async () => {
  expect(await nearestFolder(join(folder, "Ruth/gone/deeper"))).toBe(join(folder, "Ruth"));
  setAppFolders({ userData: folder, documents: homedir(), resources: folder });
  const paths = (await listPlaces()).map(({ path }) => path);
  expect(paths.filter((path) => path === homedir())).toHaveLength(1);
});

test.skipIf(process.platform === "win32")(
  "leads to iCloud Drive where a Mac keeps it",
  async () => {
    vi.stubEnv("HOME", folder);
    onTestFinished(() => void vi.unstubAllEnvs());
    const cloud = join(folder, "Library/Mobile Documents/com~apple~CloudDocs");
    await mkdir(join(cloud, "Ruth"), { recursive: true });
    setAppFolders({ userData: folder, documents: folder, resources: folder });
    expect(await listPlaces()).toContainEqual({ kind: "cloud", name: "iCloud Drive", path: cloud });
    const { way } = await readFolder(join(cloud, "Ruth"));
    expect(way.map(({ name }) => name)).toEqual(["iCloud Drive", "Ruth"]);
  },
);

test("waits for no network that is away, and lists all else each time", async () => {
  const documents = join(folder, "Away");
  const disk = process.platform === "win32" ? "Z:\\" : "/";
  for (const path of [documents, disk]) away.add(path);
  setAppFolders({ userData: folder, documents, resources: folder });
  for (let time = 1; time <= 2; time++) {
    const paths = (await listPlaces()).map(({ path }) => path);
    expect(paths).toEqual(expect.arrayContaining([homedir(), documents, disk]));
  }
});
