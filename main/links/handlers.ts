import { createIpcHandler } from "../frame/ipc";
import { broadcast, type ConnectedPage } from "../frame/windows";
import { cutPortion, type KnownLists } from "./portions";
import { linkIndex } from "./service";

const knownLists = new WeakMap<ConnectedPage, KnownLists>();

export function registerLinkIndexHandlers(): void {
  createIpcHandler("link-index:get-portion", (page) => {
    const index = linkIndex.snapshot;
    if (!index) {
      knownLists.delete(page);
      return null;
    }
    const known = knownLists.get(page) ?? {};
    knownLists.set(page, known);
    return cutPortion(known, index) ?? "all is known";
  });
  linkIndex.onUpdated(() => broadcast("link-index:changed"));
}
