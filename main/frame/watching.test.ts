/*
 * Tests the options for a whole drive by running a real watcher with them and collecting what it
 * reports until it is ready.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { watch } from "chokidar";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { watchOptions } from "./watching";

test("on a whole drive of Windows only folders, notes and canvases are looked at", async () => {
  const drive = await makeTemporaryFolder();
  await mkdir(join(drive, "Films"));
  for (const name of ["Ruth.md", "Map.excalidraw", "Left out.md", "Films/Ruth.mp4"]) {
    await writeFile(join(drive, name), "");
  }
  const isLeftOut = (path: string) => path.endsWith("Left out.md");
  // "D:\" and "win32" only select the options for a drive; what is watched is the temporary
  // folder, so this runs on every system.
  const watcher = watch(drive, watchOptions("D:\\", isLeftOut, "win32"));
  const found: string[] = [];
  watcher.on("all", (_event, path) => found.push(path));
  await new Promise<void>((resolve) => watcher.on("ready", resolve));
  await watcher.close();
  // The empty name gives the drive itself. Folders pass, as only files are judged by their names.
  const wanted = ["", "Films", "Map.excalidraw", "Ruth.md"].map((name) => join(drive, name));
  expect(found.sort()).toEqual(wanted);
});
