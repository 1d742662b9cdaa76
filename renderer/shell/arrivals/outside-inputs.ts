import type { DeepLinkRequest, OpenedFile } from "../../../shared/app";
import { BOOKS } from "../../../shared/bible/books";
import type { VerseRef } from "../../../shared/bible/records";
import { type BibleRefParser, readReference } from "../../../shared/bible/references";
import type { Api } from "../../../shared/bridge-contract";
import { basename, dirname, isSamePath, isWithin, withVerseDots } from "../../../shared/paths";
import { UNLINKABLE_RE } from "../../notes/note-names";
import { shorten } from "../../ui/shorten";
import { pushToast } from "../../ui/toasts";
import type { Opening } from "../actions/opening";
import type { Remedy, Study } from "../study/study";

export interface OutsideInputsDeps {
  backEnd: Pick<Api["study"], "onOpenFiles" | "onDeepLink" | "readFiles">;
  recents: Pick<Api["recents"], "read">;
  study: Pick<Study, "getState" | "subscribe" | "settled" | "loadStudy" | "showError">;
  opening: Pick<Opening, "handleOpenFile">;
  /** `null` when the books of the Bible can't be read. */
  loadBibleParser(): Promise<BibleRefParser | null>;
  onOpenLink(link: string): Promise<void>;
  onCreateNote(name: string): Promise<void>;
  onSearch(words: string): void;
  onOpenVerse(ref: VerseRef): Promise<void>;
}

/** What remains to be done with an input once its study is open. */
type LastStep = () => void | Promise<void>;

const NOTHING_MORE: LastStep = () => {};

/**
 * Follows the notes and links that come from outside the window, one after another. Returns the way
 * to end it.
 */
export function followOutsideInputs(deps: OutsideInputsDeps): () => void {
  const { backEnd, recents, study, opening } = deps;
  let lastInput: Promise<void> = Promise.resolve();

  /**
   * Resolves when the last step begins. Until then the back end would send the input again to a page
   * that is reloaded; from then on it would happen twice. The answer is false when `prepare` finds
   * that the time has not come.
   */
  function inTurn(prepare: () => Promise<LastStep | null>): Promise<boolean> {
    const prepared = lastInput.then(prepare).catch((error) => {
      console.error("[App.outside-inputs]", error);
      return NOTHING_MORE;
    });
    lastInput = prepared
      .then((lastStep) => lastStep?.())
      .catch((error) => console.error("[App.outside-inputs]", error));
    return prepared.then((lastStep) => lastStep !== null);
  }

  async function prepareFiles(files: OpenedFile[]): Promise<LastStep> {
    await study.settled();
    const texts = await backEnd.readFiles(files.map(({ path }) => path));
    const missing = files.filter((_, i) => texts[i]?.content === null);
    const openPath = study.getState().root?.path;
    // A folder that was opened just now may not have been marked as a study yet.
    const found = files
      .filter((file) => !missing.includes(file))
      .map(({ path, studyRoot }) => ({
        path,
        studyPath: studyRoot ?? (openPath && isWithin(openPath, path) ? openPath : null),
      }));
    const studyPath = found.find((file) => file.studyPath !== null)?.studyPath ?? null;
    const isOpen = studyPath === null || (await openStudy(studyPath));

    return async () => {
      if (missing.length > 0) tell(`Not found: ${listNames(missing)}`);
      if (!isOpen) return;
      for (const file of found) {
        if (file.studyPath === null) offerFolder(file.path);
        else if (file.studyPath === studyPath) await opening.handleOpenFile(file.path);
      }
      const others = found.filter(
        (file) => file.studyPath !== null && file.studyPath !== studyPath,
      );
      if (others.length > 0) tell(`In another study, so not opened: ${listNames(others)}`);
    };
  }

  /** A folder becomes a study when the person says so: it may be the whole home folder. */
  function offerFolder(path: string): void {
    tell(`“${shorten(basename(path))}” lies in no study.`, {
      actionLabel: "Open its folder",
      async onAction() {
        if (await openStudy(dirname(path))) await opening.handleOpenFile(path);
      },
    });
  }

  async function prepareLink(link: DeepLinkRequest): Promise<LastStep | null> {
    await study.settled();
    switch (link.kind) {
      case "unknown-study":
        return () => tell(`No study called “${shorten(link.vault)}” has been opened here yet.`);
      case "bible":
        return prepareVerse(link.ref);
      case "open":
        return (await openStudy(link.vault)) ? () => deps.onOpenLink(link.file) : NOTHING_MORE;
      case "new":
        return (await openStudy(link.vault))
          ? () => deps.onCreateNote(withVerseDots(link.name).replace(UNLINKABLE_RE, ""))
          : NOTHING_MORE;
      case "search":
        return (await openStudy(link.vault)) ? () => deps.onSearch(link.q) : NOTHING_MORE;
    }
  }

  /** The Bible is read beside a study: the open one, else the last one. */
  async function prepareVerse(text: string): Promise<LastStep | null> {
    const reference = text.trim();
    const parser = await deps.loadBibleParser();
    if (!parser) return () => tell("The books of the Bible could not be read.");
    const ref = readReference(reference, parser);
    if (!ref || !hasChapter(ref)) {
      return () => tell(`“${shorten(text)}” is no passage of the Bible.`);
    }
    const openVerse = () => deps.onOpenVerse(ref);
    if (study.getState().root) return openVerse;
    const lastStudy = (await recents.read()).find(({ missing }) => !missing);
    if (!lastStudy) return null;
    return (await openStudy(lastStudy.path)) ? openVerse : NOTHING_MORE;
  }

  async function openStudy(path: string): Promise<boolean> {
    const { root } = study.getState();
    if (root && isSamePath(root.path, path)) return true;
    if (await study.loadStudy(path)) return true;
    // The welcome screen says why by itself. Here an open note may be one that can't be saved.
    if (study.getState().root) tell(`The study “${basename(path)}” could not be opened.`);
    return false;
  }

  /** Toasts show beside a study alone; the welcome screen has a line of its own. */
  function tell(message: string, action?: Remedy): void {
    if (study.getState().root)
      pushToast({ kind: "warning", message, ...(action && { ...action, timeoutMs: 0 }) });
    else study.showError(message, action);
  }

  function nextStudy(): Promise<void> {
    return new Promise((resolve) => {
      const end = study.subscribe(() => {
        if (!study.getState().root) return;
        end();
        resolve();
      });
    });
  }

  const endings = [
    backEnd.onOpenFiles((files) => inTurn(() => prepareFiles(files))),
    backEnd.onDeepLink(async (link) => {
      while (!(await inTurn(() => prepareLink(link)))) await nextStudy();
    }),
  ];
  return () => {
    for (const end of endings) end();
  };
}

/** The parser takes any number for a chapter. */
function hasChapter({ book, chapter }: VerseRef): boolean {
  const chapters = BOOKS.find(({ name }) => name === book)?.chapters ?? 0;
  return chapter >= 1 && chapter <= chapters;
}

function listNames(files: { path: string }[]): string {
  return shorten(files.map(({ path }) => basename(path)).join(", "));
}
