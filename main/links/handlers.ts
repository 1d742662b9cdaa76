/*
 * Serves the link index to pages in portions, keeping for each page a record of what it has been
 * sent, and broadcasts a notice after every update.
 */
import { createIpcHandler } from "../frame/ipc";
import { broadcast, type ConnectedPage } from "../frame/windows";
import { cutPortion, type KnownLinks, nothingKnown } from "./portions";
import { linkIndex } from "./service";

const knownLinks = new WeakMap<ConnectedPage, KnownLinks>();

export function registerLinkIndexHandlers(): void {
  createIpcHandler("link-index:get-portion", (page) => {
    const { links } = linkIndex;
    if (!links) {
      knownLinks.delete(page);
      return null;
    }
    const known = knownLinks.get(page) ?? nothingKnown();
    // cutPortion changes this record in place, so the next request goes on where this one ended.
    knownLinks.set(page, known);
    return cutPortion(known, links) ?? "all is known";
  });
  linkIndex.onUpdated(() => broadcast("link-index:changed"));
}
