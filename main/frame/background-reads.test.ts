/*
 * Checks that background reads leave room for urgent work, that a study gets more places while its
 * reads are quick, and that a stuck study doesn't stop another. The counts live in the module and
 * carry over from test to test.
 */
import { spawn, spawnSync } from "node:child_process";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { readFiles, writeFile } from "../study/note-files";
import { readInBackground } from "./background-reads";

vi.mock("../recovery/snapshots", () => ({ notifyWrite: vi.fn() }));

test.skipIf(process.platform === "win32")(
  "a save passes by the notes that a cloud's folder still fetches",
  async () => {
    const study = await makeTemporaryFolder();
    const notes = Array.from({ length: 20 }, (_, i) => join(study, `${i}.md`));
    spawnSync("mkfifo", notes); // such a pipe keeps whoever reads it waiting, and a thread with them
    const reading = readFiles(notes);
    const saving = writeFile(join(study, "Ruth.md"), "Gleaning").then(() => "saved");
    const outcome = await Promise.race([saving, sleep(5000, "waits")]);
    // Opening a pipe for writing lets its reader go on. This runs only after the race is settled,
    // and without blocking: the shell waits at each pipe for a reader, and later readers start
    // only when this process is free to start them.
    spawn("sh", ["-c", 'for note; do echo "Here" > "$note"; done', "sh", ...notes]);
    expect(await reading).toEqual(notes.map((path) => ({ path, content: "Here\n" })));
    expect(outcome).toBe("saved");
  },
);

test("reads more at once where that is quick, until it isn't", async () => {
  let nowMs = 0;
  // The clock moves only when a read adds to `nowMs`, so a read counts as slow or quick without
  // the test taking that long.
  vi.spyOn(performance, "now").mockImplementation(() => nowMs);
  /** Reads 20 files that take so long, and tells how many of them did so at once. */
  async function countAtOnce(ms: number): Promise<number> {
    let running = 0;
    let most = 0;
    const read = async () => {
      most = Math.max(most, ++running);
      await sleep(1);
      nowMs += ms;
      running--;
    };
    await Promise.all(Array.from({ length: 20 }, () => readInBackground("/Study", read)));
    return most;
  }
  expect(await countAtOnce(1000)).toBe(2);
  // These take 0 ms by the false clock and make 50 quick reads in a row, which raises the limit
  // from 2 to 8. The first slow read sets the count back to 0.
  for (let i = 0; i < 50; i++) await readInBackground("/Study", async () => {});
  expect(await countAtOnce(1000)).toBe(8);
  expect(await countAtOnce(1000)).toBe(2);
});

test("a study whose disk doesn't answer holds up no other", async () => {
  const readAway = vi.fn(() => new Promise(() => {}));
  for (let i = 0; i < 5; i++) void readInBackground("/Away", readAway);
  const reads = ["Ruth", "Acts"].map((text) => readInBackground("/Here", async () => text));
  expect(await Promise.all(reads)).toEqual(["Ruth", "Acts"]);
  // The two that started never end and keep both usual places. "/Here" still gets one place, as it
  // has nothing running, and its reads go one after the other. A test added below would start with
  // those two places taken.
  expect(readAway).toHaveBeenCalledTimes(2);
});
