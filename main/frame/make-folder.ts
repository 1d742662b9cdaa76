import { mkdir, stat } from "node:fs/promises";
import { basename, dirname } from "node:path";

/**
 * Makes a folder, and those above it that are missing. Node's own `recursive` tries for ever where a disk
 * can't have a name: some then say that the folder above is missing.
 */
export async function makeFolder(path: string, mode?: number): Promise<void> {
  const parent = dirname(path);
  try {
    return await makeOne(path, mode);
  } catch (error) {
    if (parent === path) throw error; // a drive that isn't there
    const { code } = error as NodeJS.ErrnoException;
    if (code !== "ENOENT" && code !== "ENOTDIR") throw explain(error, path);
  }
  await makeFolder(parent, mode);
  await makeOne(path, mode).catch((error) => {
    throw explain(error, path);
  });
}

async function makeOne(path: string, mode?: number): Promise<void> {
  try {
    await mkdir(path, { mode });
  } catch (error) {
    const stats = await stat(path).catch(() => null);
    if (!stats?.isDirectory()) throw error;
  }
}

/** Gives the error words for the person. It keeps its code, by which many go. */
function explain(error: unknown, path: string): Error {
  const failure = error as NodeJS.ErrnoException;
  const { code = "" } = failure;
  if (code === "EEXIST") {
    failure.message = `“${basename(path)}” is a file, so no note can be made in it.`;
  } else if (["ENOENT", "EINVAL", "ENAMETOOLONG"].includes(code)) {
    failure.message = `This disk can't have a folder named “${basename(path)}”.`;
  }
  return failure;
}
