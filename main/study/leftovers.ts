import { rm, stat } from "node:fs/promises";
import { readTemporaryName } from "../frame/atomic-write";
import { collectFiles } from "../notes/walk";

/** Removes what an earlier run has left of files that it was just replacing when it was killed. */
export async function removeLeftovers(studyRoot: string): Promise<void> {
  const startedAt = Date.now() - process.uptime() * 1000;
  const files = await collectFiles(studyRoot, ({ name }) => readTemporaryName(name) !== null);
  for (const { abs } of files) {
    const { mtimeMs } = await stat(abs);
    if (mtimeMs < startedAt) await rm(abs);
  }
}
