import { stat } from "node:fs/promises";
import { join, relative } from "node:path";
import type { DeepLinkRequest, OpenedFile } from "../../shared/app";
import { nameKey } from "../../shared/name-key";
import { isSamePath } from "../../shared/paths";
import { SerialQueue } from "../../shared/serial-queue";
import type { RecentStudy } from "../../shared/study";
import { fanOut } from "../frame/fan-out";
import { focusMainWindow } from "../frame/main-window";
import type { Launch } from "../frame/single-instance";
import { deliverToMainWindow } from "../frame/windows";
import { desktop } from "../host/types";
import { asListed } from "../notes/names";
import { readRecents } from "../recents/recent-studies";
import { findStudyAbove } from "../recovery/study-root";
import { collectInputs } from "./arguments";
import { parseQuillmarshUri } from "./deep-links";

/** Looking up studies takes longer for one input than for another, and their order must stay. */
const inputs = new SerialQueue();

/** The one way for notes and links, whoever hands them over. The main window gets each once. */
export function openInputs(launch: Launch): Promise<void> {
  const { paths, links } = collectInputs(launch);
  return inputs.run(async () => {
    if (paths.length > 0) {
      deliverToMainWindow("study:open-files", await fanOut(paths, findItsStudy));
    }
    for (const link of links) {
      const request = parseQuillmarshUri(link);
      if (request) deliverToMainWindow("study:deep-link", await findStudy(request));
    }
  });
}

/** Opens what the system hands to the program while it runs. */
export function takeInputsFromSystem(): void {
  desktop().onOpenInput((input) => {
    void openInputs({ args: ["--", input], workingFolder: "/" });
    void focusMainWindow();
  });
}

/** Where linked folders lead to one study by several ways, it is the way by which it is known. */
async function findItsStudy(calledPath: string): Promise<OpenedFile> {
  const path = await asListed(calledPath);
  const studyRoot = await findStudyAbove(path);
  if (studyRoot === null) return { path, studyRoot };
  const { ino, dev } = await stat(studyRoot);
  const known = (await readRecents()).find((study) => study.inode === ino && study.dev === dev);
  if (!known || known.missing) return { path, studyRoot };
  return { path: join(known.path, relative(studyRoot, path)), studyRoot: known.path };
}

/** Any web page can hold a link, so it reaches no folder but the studies that were opened before. */
async function findStudy(request: DeepLinkRequest): Promise<DeepLinkRequest> {
  if (request.kind === "bible") return request;
  const path = resolveVault(request.vault, await readRecents());
  return path === null
    ? { kind: "unknown-study", vault: request.vault }
    : { ...request, vault: path };
}

/** The study with that path or name. Of several with one name it is the one opened last. */
function resolveVault(vault: string, recents: RecentStudy[]): string | null {
  const present = recents.filter(({ missing }) => !missing);
  const named = present
    .filter(({ name }) => nameKey(name) === nameKey(vault))
    .sort((a, b) => b.lastOpenedAt - a.lastOpenedAt);
  return (present.find(({ path }) => isSamePath(path, vault)) ?? named[0])?.path ?? null;
}
