import type { Api } from "../../../shared/bridge-contract";
import { isSamePath, joinPath, noteName } from "../../../shared/paths";
import type { SyncEvent } from "../../../shared/sync";
import { dismissToast, pushToast } from "../../ui/toasts";
import type { Opening } from "../actions/opening";
import type { Study } from "../study/study";

/** More of them would cover the window. All copies lie beside their notes. */
const MOST_SHOWN = 2;

interface SyncToastsDeps {
  backEnd: Pick<Api["sync"], "onEvent">;
  study: Pick<Study, "getState">;
  opening: Pick<Opening, "handleOpenFile">;
}

/**
 * Tells of notes that two machines have changed, as what was written here has just moved into another
 * file, and that sync has stopped. Returns the way to end it.
 */
export function showSyncToasts({ backEnd, study, opening }: SyncToastsDeps): () => void {
  /**
   * The toast of each note, the latest last. Two people who type in one make many copies. What is not
   * about one note stands under "".
   */
  const toasts = new Map<string, string>();

  function tell({ studyRoot, type, path = "", detail = "" }: SyncEvent): void {
    const { root } = study.getState();
    if (!root || !isSamePath(root.path, studyRoot)) return;
    const [eldest] = toasts.keys();
    if (toasts.has(path)) dismiss(path);
    else if (eldest !== undefined && toasts.size >= MOST_SHOWN) dismiss(eldest);
    const conflict = {
      message: `Also changed on another machine. Your text is now in “${noteName(detail)}”.`,
      actionLabel: "Open",
      onAction: () => void opening.handleOpenFile(joinPath(root.path, detail)),
    };
    const news = type === "conflict" ? conflict : { message: `Sync has stopped. ${detail}` };
    toasts.set(path, pushToast({ kind: "warning", timeoutMs: 0, ...news }));
  }

  function dismiss(path: string): void {
    dismissToast(toasts.get(path) ?? "");
    toasts.delete(path);
  }

  const end = backEnd.onEvent((event) => {
    if (event.type === "conflict" || event.needsPerson) tell(event);
    if (event.type === "connected") dismiss(""); // it goes on
  });
  return () => {
    end();
    for (const path of toasts.keys()) dismiss(path);
  };
}
