/*
 * Ties the library's IPC channels to the functions that fetch the catalog and install, list,
 * remove or move packs.
 */
import { createIpcHandler } from "../frame/ipc";
import { finishBeforeQuit } from "../frame/quitting";
import { fetchCatalog } from "./catalog";
import { migrateFolders } from "./migration";
import { install, listInstalled, uninstall } from "./packs";
import { registrySettled } from "./registry";

export function registerLibraryHandlers(): void {
  finishBeforeQuit("library", registrySettled);
  createIpcHandler("library:fetch-catalog", fetchCatalog);
  createIpcHandler("library:list-installed", listInstalled);
  // Notes are refused without a study, while a lexicon needs none.
  createIpcHandler("library:install", (_sender, pack, studyRoot) => install(pack, studyRoot));
  createIpcHandler("library:uninstall", (_sender, id, studyRoot) => uninstall(id, studyRoot));
  // A root that is no string, or empty, yields an empty `renamed` without a request.
  createIpcHandler("library:migrate-folders", (_sender, studyRoot) => migrateFolders(studyRoot));
}
