import type { Api } from "../../../shared/bridge-contract";
import { basename, isCanvasName, joinPath, stripDisplayExt } from "../../../shared/paths";
import type { LastWords } from "../../../shared/recovery";
import { dismissToast, pushToast, subscribeToasts, tryWithToast } from "../../ui/toasts";
import type { Opening } from "../actions/opening";
import type { Study } from "../study/study";

interface LastWordsOffersDeps {
  backEnd: Pick<
    Api["study"],
    "listLastWords" | "forgetLastWords" | "createNoteSeeded" | "createNoteAtPath" | "writeFile"
  >;
  recovery: Pick<Api["recovery"], "getSnapshot">;
  study: Pick<Study, "getState" | "subscribe">;
  opening: Pick<Opening, "handleOpenFile">;
}

/**
 * Offers what a closed window could not write to its notes and canvases as new ones of the study that
 * is opened next. Each offer stays until the person has answered it. Returns the way to end it.
 */
export function offerLastWords({
  backEnd,
  recovery,
  study,
  opening,
}: LastWordsOffersDeps): () => void {
  /** By the toast that shows it. */
  const offers = new Map<string, LastWords>();
  let lastPath: string | undefined;

  async function offerAll(): Promise<void> {
    const offered = Array.from(offers.values(), ({ ts }) => ts);
    for (const words of await backEnd.listLastWords()) {
      if (offered.includes(words.ts)) continue;
      const name = stripDisplayExt(basename(words.relativePath));
      const isCanvas = isCanvasName(words.relativePath);
      const id = pushToast({
        kind: "warning",
        message: `“${name}” couldn’t be saved when the window closed. ${isCanvas ? "What was drawn" : "Its text"} was kept.`,
        timeoutMs: 0,
        actionLabel: isCanvas ? "Save as new canvas" : "Save as new note",
        onAction() {
          offers.delete(id); // when this fails, it is offered again next time
          void tryWithToast(() => saveAsNew(words, name));
        },
      });
      offers.set(id, words);
    }
  }

  async function saveAsNew(words: LastWords, name: string): Promise<void> {
    const { root } = study.getState();
    const text = await recovery.getSnapshot(words.vaultRoot, words.relativePath, words.ts);
    if (!root || text === null) throw new Error(`The text of “${name}” is no longer there.`);
    const path = isCanvasName(words.relativePath)
      ? await createCanvas(joinPath(root.path, `${name}.excalidraw`), text)
      : await backEnd.createNoteSeeded(root.path, name, text);
    await backEnd.forgetLastWords(words);
    await opening.handleOpenFile(path);
  }

  async function createCanvas(wantedPath: string, text: string): Promise<string> {
    const path = await backEnd.createNoteAtPath(wantedPath);
    await backEnd.writeFile(path, text);
    return path;
  }

  const endings = [
    study.subscribe(() => {
      const path = study.getState().root?.path;
      if (path !== undefined && path !== lastPath) {
        offerAll().catch((error) => console.error("[App.offer-last-words]", error));
      }
      lastPath = path;
    }),
    subscribeToasts((toasts) => {
      for (const [id, words] of offers) {
        if (toasts.some((toast) => toast.id === id)) continue;
        offers.delete(id);
        backEnd.forgetLastWords(words).catch(() => {}); // then it is offered again
      }
    }),
  ];
  return () => {
    for (const end of endings) end();
    for (const id of offers.keys()) dismissToast(id);
  };
}
