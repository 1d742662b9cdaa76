import { cp, mkdir, mkdtemp, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { makeTemporaryFolder } from "./temporary-folder";

const FIXTURE_STUDY = join(import.meta.dirname, "../fixture-study");
/** Where the canvases of the fixture study believe their study to be. */
const FIXTURE_ROOT = "/fixture-study/";

/**
 * A copy of the study in `test/fixture-study`, to change at will. It goes after the test, or with the
 * folder that it should lie in.
 */
export async function copyFixtureStudy(folder?: string): Promise<string> {
  if (folder) await mkdir(folder, { recursive: true });
  const parent = folder ? await mkdtemp(join(folder, "Studies ")) : await makeTemporaryFolder();
  const study = join(parent, "Fixture study");
  await cp(FIXTURE_STUDY, study, { recursive: true });
  const paths = await readdir(study, { recursive: true });
  for (const path of paths.filter((path) => path.endsWith(".excalidraw"))) {
    const canvas = join(study, path);
    await writeFile(canvas, moveNoteCards(await readFile(canvas, "utf8"), study));
  }
  return study;
}

/** Note cards hold absolute paths, which have to lead into the copy. */
function moveNoteCards(canvasText: string, study: string): string {
  const canvas = JSON.parse(canvasText);
  for (const element of canvas.elements) {
    const card = element.customData;
    if (card?.kind !== "note-card") continue;
    card.notePath = join(study, card.notePath.slice(FIXTURE_ROOT.length));
    element.link = `quillmarsh-note:${encodeURIComponent(card.notePath)}`;
  }
  return JSON.stringify(canvas);
}
