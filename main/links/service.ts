import { lstat, readFile, realpath } from "node:fs/promises";
import { isAbsolute, join, relative, sep } from "node:path";
import { EMPTY_LINK_INDEX } from "../../shared/links/link-index";
import type { LinkIndex, LinkRef } from "../../shared/links/records";
import { isCanvasName, isMarkdownName } from "../../shared/paths";
import { SerialQueue } from "../../shared/serial-queue";
import { fanOut } from "../frame/fan-out";
import { makeQuickLook, makeQuickReader, type Reader } from "../frame/quick-files";
import { readWhileRunning } from "../frame/quitting";
import { withoutMark } from "../notes/byte-order-mark";
import { inTurn } from "../notes/turns";
import { collectFiles, isIgnoredName } from "../notes/walk";
import { type Hub, hubsIn, notesByTag, orphansIn, relatedTo, tagsIn } from "./queries";
import { emptyStudy, type FoundFile, readMeta, type StudyLinks, takeIn } from "./study-links";

const REBUILD_DEBOUNCE_MS = 200;
/** Some disks tell the time of a change in steps of two seconds. */
const CLOCK_STEP_MS = 2000;

const FILE_EVENTS = ["add", "change", "unlink"] as const;
type FileEvent = (typeof FILE_EVENTS)[number];

/** What the study's watcher tells the link index; paths are absolute. */
interface StudyFileEvents {
  on(event: FileEvent, handler: (path: string) => void): unknown;
  off(event: FileEvent, handler: (path: string) => void): unknown;
}

/**
 * Knows what the notes and canvases of the watched study say, and keeps up with them. Each change
 * makes a new index: whoever holds an earlier one may go on with it.
 */
export class LinkIndexService {
  #rootPath = "";
  #startedAt = 0;
  #watcher: StudyFileEvents | null = null;
  #links: StudyLinks | null = null;
  /** Ends with the study: what is under way for it then comes to nothing. */
  #session = new AbortController();
  /** One after another, so that the latest look at a file is the one that stays. */
  #updates = new SerialQueue();
  #changedPaths = new Set<string>();
  #timer: NodeJS.Timeout | undefined;
  #subscribers = new Set<() => void>();

  /** Begins to index a study and resolves when the first build has ended. */
  async start(rootPath: string, watcher: StudyFileEvents): Promise<void> {
    if (this.isReady && rootPath === this.#rootPath && watcher === this.#watcher) return;
    this.stop();
    const { signal } = this.#session;
    this.#rootPath = rootPath;
    this.#startedAt = Date.now();
    this.#watcher = watcher;
    for (const event of FILE_EVENTS) watcher.on(event, this.#noticeChange);
    await this.#update(() => lookAtAll(rootPath, signal));
  }

  /** Looks at what has changed since the start: a watcher tells of it only once it is ready. */
  async catchUp(): Promise<void> {
    const rootPath = this.#rootPath;
    const since = this.#startedAt - CLOCK_STEP_MS;
    await this.#update(() => lookAtNews(rootPath, this.#links?.places ?? new Map(), since));
  }

  /**
   * Forgets the study. The watcher stays open, as it belongs to others too. What is under way comes to
   * nothing, and isn't waited for: the study's disk may never answer.
   */
  stop(): void {
    this.#session.abort();
    this.#session = new AbortController();
    for (const event of FILE_EVENTS) this.#watcher?.off(event, this.#noticeChange);
    this.#watcher = null;
    this.#links = null;
    this.#changedPaths.clear();
    clearTimeout(this.#timer);
    this.#updates = new SerialQueue();
    this.#notifyUpdated();
  }

  /** A note has just been written with this text: its entry is made anew at once. */
  async noteWritten(path: string, text: string): Promise<void> {
    const place = this.#findPlace(path);
    if (place === null) return;
    // A new file has all links resolved again: amid other changes it waits for these. The watcher may
    // have told of this very write already, which is none.
    const isKnown = !this.#links || this.#links.index.fileMeta.has(place);
    const hasOthers = Array.from(this.#changedPaths).some((other) => other !== place);
    if (!isKnown && hasOthers) return this.#noticeChange(path);
    await this.#update(() => [{ path: place, exists: true, meta: readMeta(place, text) }]);
  }

  /** Calls `handler` after each build, and when the index has gone. Returns the way to end this. */
  onUpdated(handler: () => void): () => void {
    this.#subscribers.add(handler);
    return () => {
      this.#subscribers.delete(handler);
    };
  }

  /** Whether there is an index: from the end of the first build until the study is left. */
  get isReady(): boolean {
    return this.#links !== null;
  }

  get snapshot(): LinkIndex | null {
    return this.#links?.index ?? null;
  }

  /** The index with the order of the files, from which a page's portions are cut. */
  get links(): StudyLinks | null {
    return this.#links;
  }

  getOutgoing(path: string): LinkRef[] {
    return this.snapshot?.fileMeta.get(path)?.links ?? [];
  }

  getBacklinks(path: string): LinkRef[] {
    return this.snapshot?.backlinks.get(path) ?? [];
  }

  getOrphans(): string[] {
    return orphansIn(this.snapshot ?? EMPTY_LINK_INDEX);
  }

  getHubs(limit: number): Hub[] {
    return hubsIn(this.snapshot ?? EMPTY_LINK_INDEX, limit);
  }

  getRelated(path: string, depth: number): string[] {
    return relatedTo(this.snapshot ?? EMPTY_LINK_INDEX, path, depth);
  }

  getByTag(tag: string): string[] {
    return notesByTag(this.snapshot ?? EMPTY_LINK_INDEX, tag);
  }

  getTags(): string[] {
    return tagsIn(this.snapshot ?? EMPTY_LINK_INDEX);
  }

  /** A burst of changes is looked at once, when it has been quiet for a moment. */
  #noticeChange = (path: string): void => {
    const place = this.#findPlace(path);
    if (place === null) return;
    this.#changedPaths.add(place);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      const paths = Array.from(this.#changedPaths);
      const rootPath = this.#rootPath;
      this.#changedPaths.clear();
      // Its disk may have fallen silent since: nothing else would go on if the main thread waited for it.
      const read: Reader = (path) => readFile(path, "utf8");
      this.#update(() => fanOut(paths, (path) => lookAt(rootPath, path, read))).catch((error) => {
        console.error("[link-index] rebuild failed", error);
      });
    }, REBUILD_DEBOUNCE_MS);
  };

  /** The path as a walk of the study gives it; `null` when a walk would not come there. */
  #findPlace(path: string): string | null {
    if (!this.#watcher || !isIndexed(path)) return null;
    const way = relative(this.#rootPath, path);
    if (isAbsolute(way) || way.split(sep).some(isIgnoredName)) return null;
    return join(this.#rootPath, way);
  }

  #update(look: () => FoundFile[] | Promise<FoundFile[]>): Promise<void> {
    const { signal } = this.#session;
    return this.#updates.run(async () => {
      if (signal.aborted) return;
      const found = await look();
      if (signal.aborted) return;
      this.#links = takeIn(this.#links ?? emptyStudy(this.#rootPath), found);
      this.#notifyUpdated();
    });
  }

  #notifyUpdated(): void {
    for (const handler of this.#subscribers) {
      try {
        handler();
      } catch (error) {
        console.error("[link-index] subscriber threw", error);
      }
    }
  }
}

export const linkIndex = new LinkIndexService();

function isIndexed(name: string): boolean {
  return isMarkdownName(name) || isCanvasName(name);
}

async function lookAtAll(rootPath: string, signal: AbortSignal): Promise<FoundFile[]> {
  const files = await collectFiles(rootPath, ({ name }) => isIndexed(name));
  const read = makeQuickReader();
  // Once the study is left nothing more is read: whatever comes back is dropped.
  const readWanted: Reader = async (path) => (signal.aborted ? "" : read(path));
  return fanOut(files, ({ abs }) => readFound(abs, readWanted));
}

/** Looks at the files that have come, gone or changed since a moment, in ms since the epoch. */
async function lookAtNews(
  rootPath: string,
  known: ReadonlyMap<string, number>,
  since: number,
): Promise<FoundFile[]> {
  const gone = new Set(known.keys());
  const files = await collectFiles(rootPath, ({ name }) => isIndexed(name));
  const look = makeQuickLook();
  const news = await fanOut(files, async ({ abs }) => {
    const isKnown = gone.delete(abs);
    const stats = await look(abs).catch(() => null);
    return isKnown && stats && stats.ctimeMs < since ? [] : [abs];
  });
  const read = makeQuickReader();
  return fanOut([...gone, ...news.flat()], (path) => lookAt(rootPath, path, read));
}

async function lookAt(rootPath: string, path: string, read: Reader): Promise<FoundFile> {
  const exists = await isInWalk(rootPath, path);
  return exists ? readFound(path, read) : { path, exists, meta: null };
}

/** Whether a walk of the study would come to a file at this path: it follows no links. */
async function isInWalk(rootPath: string, path: string): Promise<boolean> {
  const stats = await lstat(path).catch(() => null);
  if (!stats?.isFile()) return false;
  // Many disks ignore letter case: a file renamed from "grace.md" to "Grace.md" still answers to its
  // old path. Some can't tell a real path at all, and macOS may write its "é" in another way.
  const [realRoot = "", realPath = ""] = await Promise.all(
    [rootPath, path].map((path) => realpath(path).catch(() => path)),
  );
  return relative(realRoot, realPath).normalize() === relative(rootPath, path).normalize();
}

/** Reads a file in its turn, as it may just be written. */
async function readFound(path: string, read: Reader): Promise<FoundFile> {
  const content = await readWhileRunning(() => inTurn(path, () => read(path))).catch(() => null);
  const meta = content === null ? null : readMeta(path, withoutMark(content));
  return { path, exists: true, meta };
}
