import type { Api } from "../../../shared/bridge-contract";
import { deserializeLinkIndex } from "../../../shared/links/link-index";
import type { LinkIndex, LinkIndexSnapshot } from "../../../shared/links/records";
import { Store } from "../../stores/store";

/** The open study's link index; `null` without a study, and until it is there for the first time. */
export class LinkIndexStore extends Store<LinkIndex | null> {
  #backEnd: Api["linkIndex"];

  constructor(backEnd: Api["linkIndex"]) {
    super(null);
    this.#backEnd = backEnd;
  }

  /** Takes every index that the back end builds, until the returned function is called. */
  follow = (): (() => void) => {
    let isFollowing = true;
    const take = (snapshot: LinkIndexSnapshot | null) => {
      if (isFollowing) this.setState(snapshot && deserializeLinkIndex(snapshot));
    };
    // First the listener, so that nothing is missed while the request is on its way.
    const unsubscribe = this.#backEnd.onUpdated(take);
    this.#backEnd
      .getSnapshot()
      .then(take)
      .catch((error) => console.error("[App.read-link-index]", error));
    return () => {
      isFollowing = false;
      unsubscribe();
    };
  };
}
