import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";

/** Where everything in the trash of a home folder once lay. Only Linux keeps it there. */
export async function listTrash(home: string): Promise<string[]> {
  const folder = join(home, ".local/share/Trash/info");
  const names = await readdir(folder).catch(() => []); // nothing was deleted yet
  const notes = await Promise.all(names.map((name) => readFile(join(folder, name), "utf8")));
  return notes.map((note) => decodeURI(/^Path=(.*)$/m.exec(note)?.[1] ?? "")).sort();
}
