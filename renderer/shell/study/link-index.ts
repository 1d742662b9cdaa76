import type { Api } from "../../../shared/bridge-contract";
import { deserializeLinkIndex } from "../../../shared/links/link-index";
import { flattenStudyFiles } from "../../../shared/links/note-index";
import type { LastingLinkIndex, LinkIndexSnapshot } from "../../../shared/links/records";
import { isWithin } from "../../../shared/paths";
import type { StudyTreeNode } from "../../../shared/study";
import { Store } from "../../stores/store";
import type { Study } from "./study";

/**
 * The open study's link index; `null` without a study, and until it is there for the first time. The back
 * end has one index, of the study that was turned to last: another page may show another study.
 */
export class LinkIndexStore extends Store<LastingLinkIndex | null> {
  #backEnd: Api["linkIndex"];
  #study: Pick<Study, "getState" | "subscribe">;

  constructor(backEnd: Api["linkIndex"], study: Pick<Study, "getState" | "subscribe">) {
    super(null);
    this.#backEnd = backEnd;
    this.#study = study;
  }

  /** Takes every index of the open study that is built, until the returned function is called. */
  follow = (): (() => void) => {
    const study = this.#study;
    let isFollowing = true;
    const take = (snapshot: LinkIndexSnapshot | null) => {
      const { root } = study.getState();
      if (!isFollowing || !root || !snapshot) return;
      const index = deserializeLinkIndex(snapshot);
      if (isIndexOf(root, index)) this.setState(index);
    };
    const ask = () =>
      this.#backEnd
        .getSnapshot()
        .then(take)
        .catch((error) => console.error("[App.read-link-index]", error));

    let path = study.getState().root?.path;
    // First the listeners, so that nothing is missed while the request is on its way.
    const endings = [
      this.#backEnd.onUpdated(take),
      study.subscribe(() => {
        const newPath = study.getState().root?.path;
        if (newPath === path) return;
        path = newPath;
        this.setState(null);
        void ask(); // its index may have been quicker
      }),
    ];
    void ask();
    return () => {
      isFollowing = false;
      for (const end of endings) end();
    };
  };
}

function isIndexOf(study: StudyTreeNode, { fileMeta }: LastingLinkIndex): boolean {
  const [path] = fileMeta.keys();
  return path ? isWithin(study.path, path) : flattenStudyFiles(study).length === 0;
}
