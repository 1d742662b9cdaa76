import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { startPackServer } from "../../test/harness/pack-server";
import { BARLEY, offerNotes } from "../../test/harness/packs";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";

/** How many more changes of the disk the program lives to make. */
const life = vi.hoisted(() => ({ steps: Number.POSITIVE_INFINITY, end: () => {} }));

vi.mock("node:fs/promises", async (load) => {
  const disk = await load<typeof import("node:fs/promises")>();
  /** From its last step on the program waits for ever, as one does that was killed. */
  const mortal = (change: (...args: never[]) => Promise<unknown>) =>
    ((...args: never[]) => {
      if (life.steps-- > 0) return change(...args);
      life.end();
      return new Promise(() => {});
    }) as never;
  const { mkdir, writeFile, rename, rm, rmdir } = disk;
  return {
    ...disk,
    mkdir: mortal(mkdir),
    writeFile: mortal(writeFile),
    rename: mortal(rename),
    rm: mortal(rm),
    rmdir: mortal(rmdir),
  };
});

test("an install that is killed at any step can be made again, and removed without a trace", async () => {
  const folder = await makeTemporaryFolder();
  const study = join(folder, "Study");
  const server = await startPackServer();
  for (const [name, value] of Object.entries(server.env)) vi.stubEnv(name, value);
  vi.stubEnv("NODE_TLS_REJECT_UNAUTHORIZED", "0"); // this process has begun without the certificate
  vi.spyOn(process, "emitWarning").mockReturnValue();
  const pack = offerNotes(server, {
    "Barley.md": BARLEY,
    "Mine.md": "Theirs",
    "Deep/Base.base": "",
  });
  await mkdir(join(study, "Library/Harvest"), { recursive: true });
  await writeFile(join(study, "Library/Harvest/Mine.md"), "Mine");
  const before = await readdir(study, { recursive: true });

  /** The program as after a start. */
  async function startProgram() {
    vi.resetModules();
    const { setAppFolders } = await import("../frame/folders");
    setAppFolders({ userData: join(folder, "data"), documents: folder, resources: folder });
    const { startTreeWatcher, stopTreeWatcher } = await import("../study/tree-watcher");
    await startTreeWatcher(study);
    return { ...(await import("./packs")), stop: stopTreeWatcher };
  }

  let steps = 0;
  for (let isDone = false; !isDone; steps++) {
    const killed = new Promise<boolean>((resolve) => {
      life.end = () => resolve(false);
    });
    const program = await startProgram();
    life.steps = steps;
    isDone = await Promise.race([killed, program.install(pack, study).then(() => true)]);
    life.steps = Number.POSITIVE_INFINITY;
    await program.stop();

    const next = await startProgram();
    const { extractedFiles } = await next.install(pack, study);
    if (!isDone) expect(extractedFiles).toHaveLength(2);
    await next.uninstall(pack.id, study);
    await next.stop();
    if (isDone) break;
    expect(await readdir(study, { recursive: true })).toEqual(before);
    expect(await readFile(join(study, "Library/Harvest/Mine.md"), "utf8")).toBe("Mine");
    expect(await readdir(join(folder, "data/resources/notes"))).toEqual([]);
  }
  expect(steps).toBeGreaterThan(8);
  vi.unstubAllEnvs();
});
