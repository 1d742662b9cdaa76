/*
 * Tests that a port, once chosen, is stored and used again. `start` opens no server: it notes the
 * port it was asked for and claims to have it.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import type { PageServer } from "./page-server";
import { startAtUsualPort } from "./usual-port";

// The second text fails to parse; the third parses, but 99999 is above 32767. Both count as no
// file.
test.each([
  ["none", undefined],
  ["a part of one", '{ "port":'],
  ["one that can't be", '{ "port": 99999 }'],
])("chooses a port where the file holds %s, and keeps it", async (_what, text) => {
  const folder = await makeTemporaryFolder();
  const file = join(folder, "port.json");
  if (text) await writeFile(file, text);
  const asked: number[] = [];
  const start = async (port: number) => {
    asked.push(port);
    return { port } as PageServer;
  };
  expect((await startAtUsualPort(folder, start)).earlier).toBeNull();
  await startAtUsualPort(folder, start);
  expect(asked[0]).toBeLessThan(32_768);
  // The second start asks for the stored port, not for another random one.
  expect(asked).toEqual([asked[0], asked[0]]);
  expect(JSON.parse(await readFile(file, "utf8"))).toEqual({ port: asked[0] });
});
