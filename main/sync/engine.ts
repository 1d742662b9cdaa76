import { join, relative, sep } from "node:path";
import { type FSWatcher, watch } from "chokidar";
import { WebSocket } from "ws";
import { noteName } from "../../shared/paths";
import type { SyncEvent, SyncStatus, SyncStudyConfig } from "../../shared/sync";
import { watchOptions } from "../frame/watching";
import { exists } from "../notes/names";
import { WORKSPACE_DIR } from "../recovery/study-root";
import {
  askAccount,
  getCachedCreds,
  giveUpOldRequests,
  recallAccount,
  renewCredentials,
  SignInNeededError,
  type SyncCredentials,
} from "./account";
import { Echoes } from "./echoes";
import { emitEvent, emitStatus } from "./engine-events";
import { isNotePath, isSentByItself } from "./note-paths";
import { NoteSync, NotesLostError, UnfitNameError } from "./reconcile";
import { openRemoteNotes } from "./remote-notes";
import { assertServiceHasStudy, StudyGoneError } from "./service-client";
import { ApiError } from "./service-error";
import { assertStudyIsThere, CopiedStudyError, readConfig } from "./study-files";
import { openStudyNotes, TakenPathError } from "./study-notes";
import { openSyncedFolder, type SyncedFolder } from "./synced-folders";
import { GrowingWaits } from "./waits";

const PUSH_DEBOUNCE_MS = 500;
/** A renamed note goes before it comes, and so do all those of a folder that is moved. */
const DELETION_DEBOUNCE_MS = 1000;
/**
 * After a break of the connection all notes are listed again, but not at once every time: that takes no
 * more than a twentieth of the time.
 */
const CATCH_UP_REST = 20;
const LONGEST_REST_MS = 10 * 60 * 1000;
/** Of each note that is known. What a listing takes beyond a millisecond for each is the network's time. */
const LONGEST_REST_PER_NOTE_MS = 20;
/** A connection may be dead without an end, as after the machine has slept. */
const HEARTBEAT_MS = 30_000;
/** A service may take requests, and answer none. */
const LONGEST_REQUEST_MS = 60_000;

const RECORD_DAMAGED =
  "The record of what has synced was damaged. All notes are compared anew, and nothing is deleted.";

interface RemoteNoteEvent {
  type: "note.change" | "note.delete";
  studyId: string;
  path: string;
  originDeviceId: string;
}

export function defaultStatus(): SyncStatus {
  return {
    phase: "idle",
    lastSyncedAt: null,
    pendingPushes: 0,
    pendingPulls: 0,
    conflictCount: 0,
    errorMessage: null,
  };
}

/**
 * Keeps one study's folder and its remote study the same for as long as it runs. It hears of changes
 * on both sides and says to `NoteSync` where to look, again and again until that has succeeded.
 */
export class SyncEngine {
  #status = defaultStatus();
  #isStopped = false;
  #folder: SyncedFolder | null = null;
  #sync: NoteSync | null = null;
  #watcher: FSWatcher | null = null;
  #socket: WebSocket | null = null;
  #reconnects = new GrowingWaits();
  #retries = new GrowingWaits();
  /** Looks for notes that the service has lost. */
  #returns = new GrowingWaits();
  /** Steps under way, which an end doesn't cut short. */
  #steps = new Set<Promise<void>>();
  /** By path, with the timer of each. */
  #scheduledPushes = new Map<string, NodeJS.Timeout>();
  #deletions: NodeJS.Timeout | undefined;
  #catchUps: NodeJS.Timeout | undefined;
  #mustCatchUp = true;
  /** When the socket's latest return had all notes listed. */
  #lastCatchUpAt = Number.NEGATIVE_INFINITY;
  #lastCatchUpMs = 0;
  #hasBegun = false;
  #echoes = new Echoes();
  /** Notes that are looked at because the service told of them. */
  #applying = new Set<string>();
  /** Whether a look at everything is under way, and whether another one has to follow. */
  #isLooking = false;
  #mustLook = false;
  /** Whether the last step could not even begin with the notes. */
  #hasFailed = false;
  /** Failures in the log since all was well: each stands there once, as it may last for days. */
  #told = new Set<string>();
  #tellReady = () => {};
  /** Notes of other machines whose names this one can't have. */
  #unfitNames = new Set<string>();

  constructor(
    /** As the registry knows it. */
    readonly studyRoot: string,
    readonly config: SyncStudyConfig,
    /** Begins anew once the service has the notes again whose loss has ended this engine. */
    readonly onNotesBack: () => void,
  ) {}

  /** Resolves when changes in the folder are noticed. What has happened before is caught up later. */
  async start(): Promise<void> {
    const { enabled, studyId, apiBaseUrl, deviceId } = this.config;
    if (!enabled || !studyId || !apiBaseUrl) return this.setStatus({ phase: "idle" });
    this.setStatus({ phase: "connecting" });
    const link = { apiBaseUrl, studyId };
    const folder = await openSyncedFolder(this.studyRoot, link).catch((error) => {
      if (!(error instanceof CopiedStudyError)) throw error;
      return this.#halt(error);
    });
    if (!folder) return;
    this.#folder = folder;
    if (folder.wasDamaged) this.#emit({ type: "notice", detail: RECORD_DAMAGED });
    const there = openRemoteNotes({
      studyId,
      deviceId,
      getCredentials: () => askAccount(apiBaseUrl),
      onRefused: (path) => void this.#tellRefusedName(path),
    });
    const here = openStudyNotes(this.studyRoot);
    const tellUnfitName = (path: string) => (error: unknown) => {
      // "Grace.md" only waits for "grace.md" to go, if that has been renamed.
      const isTaken = error instanceof TakenPathError && this.#retries.areLong;
      if (error instanceof UnfitNameError || isTaken) this.#tellUnfitName(path);
      throw error;
    };
    this.#sync = new NoteSync({
      here: {
        ...here,
        read: async (path) => {
          await this.#assertFolderIsOurs();
          return here.read(path).catch(tellUnfitName(path));
        },
        replace: (path, change) => here.replace(path, change).catch(tellUnfitName(path)),
      },
      there: this.#echoes.expectFrom(there),
      keeper: folder.keeper,
      queues: folder.queues,
      deviceId,
      now: Date.now,
      onEvent: (event) => this.#report(event),
    });
    if (!this.#isStopped) await this.openWatcher();
    if (!this.#isStopped) this.openWs();
  }

  /** Drops scheduled pushes; the next start finds them again. */
  async stop(): Promise<void> {
    await this.#end();
    this.#status = defaultStatus();
    emitStatus(this.studyRoot, this.#status);
  }

  getStatus(): SyncStatus {
    return { ...this.#status, pendingPushes: this.#countPushes() };
  }

  /** Whether it has ended by itself, to change nothing where notes were lost. */
  get isHalted(): boolean {
    return this.#isStopped && this.#status.phase === "error";
  }

  setStatus(change: Partial<SyncStatus>): void {
    if (this.#isStopped) return;
    this.#status = { ...this.#status, ...change, pendingPushes: this.#countPushes() };
    emitStatus(this.studyRoot, this.#status);
  }

  toRel(path: string): string {
    return relative(this.studyRoot, path).replaceAll(sep, "/");
  }

  async openWatcher(): Promise<void> {
    const root = join(this.studyRoot, sep);
    const isIgnored = (path: string) => {
      const names = this.toRel(path).split("/");
      // All that is beside the study would be watched once the folder above it has gone.
      return names[0] === ".." || names.includes(WORKSPACE_DIR);
    };
    const watcher = watch(root, {
      ignoreInitial: true,
      followSymlinks: false,
      awaitWriteFinish: { stabilityThreshold: 200, pollInterval: 50 },
      ...watchOptions(root, isIgnored),
    });
    this.#watcher = watcher;
    watcher.on("add", (path) => this.onFileWrite(path));
    watcher.on("change", (path) => this.onFileWrite(path));
    watcher.on("unlink", (path) => this.onFileDelete(path));
    watcher.on("unlinkDir", () => this.#lookSoon()); // it may have been the study's own
    watcher.on("error", (error) => {
      console.error("[sync] watcher error", error);
      this.#emit({ type: "error", detail: String(error) });
    });
    await new Promise<void>((resolve) => {
      watcher.on("ready", resolve);
      this.#tellReady = resolve; // one that is closed first is never ready
    });
  }

  onFileWrite(file: string): void {
    const path = this.toRel(file);
    if (this.#isStopped || !isSentByItself(path)) return;
    clearTimeout(this.#scheduledPushes.get(path));
    const push = () => {
      this.#scheduledPushes.delete(path);
      const isNew = !(path in (this.#folder?.keeper.state.files ?? {}));
      // It would count as left, though it may have come in the place of all notes.
      if (isNew && (this.#deletions || this.#isLooking)) return void this.#lookAround();
      void this.#look((sync) => sync.changedHere(path)).then(() => this.setStatus({}));
    };
    this.#scheduledPushes.set(path, setTimeout(push, PUSH_DEBOUNCE_MS));
    this.setStatus({});
  }

  onFileDelete(file: string): void {
    const path = this.toRel(file);
    if (this.#isStopped || !isSentByItself(path)) return;
    clearTimeout(this.#scheduledPushes.get(path));
    if (this.#scheduledPushes.delete(path)) this.setStatus({});
    this.#lookSoon();
  }

  openWs(): void {
    const account = this.#findAccount();
    if (!account?.syncServerUrl || !this.config.syncServerUrl) {
      this.setStatus({ phase: "offline" });
      this.#begin();
      return;
    }
    let socket: WebSocket;
    try {
      const address = new URL(account.syncServerUrl);
      address.searchParams.set("token", account.accessToken);
      socket = new WebSocket(address, { handshakeTimeout: HEARTBEAT_MS });
    } catch {
      console.error("[sync] failed to construct ws"); // the failure names the address with its token
      this.scheduleReconnect();
      this.#begin();
      return;
    }
    this.#socket = socket;
    this.#emit({ type: "connecting" });
    let endHeartbeat = () => {};
    socket.on("open", () => {
      endHeartbeat = keepAlive(socket);
      this.#reconnects.reset();
      this.#echoes.forget();
      this.#told.clear(); // "connected" sounds as if all were well, so what still fails is told again
      this.setStatus({ phase: "connected", errorMessage: null });
      this.sendWs({ type: "subscribe", studyIds: [this.config.studyId] });
      this.#emit({ type: "connected" });
      if (this.#hasBegun) this.#catchUpAgain();
      else this.#begin();
    });
    socket.on("message", (data) => this.#takeFrame(String(data)));
    socket.on("close", () => {
      endHeartbeat();
      if (this.#socket === socket) this.#socket = null;
      this.#emit({ type: "disconnected" });
      this.scheduleReconnect();
      this.#begin();
    });
    socket.on("error", ({ message }) => {
      if (this.#isStopped) return;
      this.#log("[sync] ws error", message);
      this.#emit({ type: "error", detail: message });
      // The service tells a token that has run out only by refusing the connection.
      if (message.endsWith(" 401")) void renewCredentials(account).catch(() => {});
    });
  }

  sendWs(message: unknown): void {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message));
  }

  scheduleReconnect(): void {
    if (this.#isStopped) return;
    this.#reconnects.schedule(() => this.openWs());
    this.setStatus({ phase: "offline" });
  }

  async applyRemoteEvent({ type, studyId, path, originDeviceId }: RemoteNoteEvent): Promise<void> {
    if (type !== "note.change" && type !== "note.delete") return;
    if (studyId !== this.config.studyId) return;
    if (!isNotePath(path)) {
      if (type === "note.change") await this.#tellRefusedName(String(path));
      return;
    }
    // A copy of this folder on another machine has the same device id.
    if (originDeviceId === this.config.deviceId && this.#echoes.take(path)) return;
    this.#applying.add(path);
    await this.#look((sync) => sync.changedThere(path));
    this.#applying.delete(path);
  }

  #takeFrame(frame: string): void {
    try {
      const message = JSON.parse(frame);
      if (message?.type === "event" && message.event) void this.applyRemoteEvent(message.event);
    } catch {
      // no message of ours
    }
  }

  /** Finds what has happened before the start, once the socket tells of all that happens from now on. */
  #begin(): void {
    if (this.#hasBegun) return;
    this.#hasBegun = true;
    void this.#lookAround();
  }

  /** When nothing has gone for a second. */
  #lookSoon(): void {
    if (this.#isStopped) return;
    clearTimeout(this.#deletions);
    this.#deletions = setTimeout(() => {
      this.#deletions = undefined;
      void this.#lookAround();
    }, DELETION_DEBOUNCE_MS);
  }

  /** The socket is back after a break. */
  #catchUpAgain(): void {
    giveUpOldRequests();
    const noteCount = Object.keys(this.#folder?.keeper.state.files ?? {}).length;
    const restMs = Math.min(
      CATCH_UP_REST * this.#lastCatchUpMs,
      LONGEST_REST_PER_NOTE_MS * noteCount,
      LONGEST_REST_MS,
    );
    // The clock may have been set back since.
    const waitMs = Math.min(this.#lastCatchUpAt + restMs - Date.now(), restMs);
    clearTimeout(this.#catchUps);
    this.#catchUps = setTimeout(
      () => {
        this.#lastCatchUpAt = Date.now();
        this.#mustCatchUp = true;
        void this.#lookAround();
      },
      Math.max(waitMs, 0),
    );
    this.#retries.reset();
    if (this.#retries.isWaiting) void this.#lookAround();
  }

  /**
   * Does all that is left to do. What is asked for meanwhile follows. While files are going it waits,
   * as the whole study may be on its way out.
   */
  async #lookAround(): Promise<void> {
    this.#retries.cancel();
    this.#mustLook = true;
    if (this.#isLooking) return;
    this.#isLooking = true;
    while (this.#mustLook && !this.#deletions && !this.#isStopped) {
      this.#mustLook = false;
      await this.#work((sync) => this.#doWhatIsLeft(sync));
    }
    this.#isLooking = false;
    this.#planRetry();
  }

  async #doWhatIsLeft(sync: NoteSync): Promise<void> {
    // What may fail for all is asked first: thousands of notes would each fail by themselves.
    await this.#assertFolderIsOurs().catch(async (error) => {
      await this.#closeWatcher(); // it sees nothing of what comes back
      throw error;
    });
    await sync.listNotesLeft(); // before there is a network, as somebody may write new ones until then
    await this.#assertServiceIsReady();
    if (!this.#watcher) {
      await this.openWatcher();
      this.#mustCatchUp = true;
    }
    if (!this.#mustCatchUp) return sync.retry();
    this.#mustCatchUp = false; // the socket may come back meanwhile, and ask for another one
    const begunAt = Date.now();
    await sync.catchUp().catch((error) => {
      this.#mustCatchUp = true;
      throw error;
    });
    this.#lastCatchUpMs = Date.now() - begunAt;
  }

  async #assertServiceIsReady(): Promise<void> {
    const { apiBaseUrl, studyId } = this.config;
    const account = askAccount(apiBaseUrl);
    try {
      await assertServiceHasStudy(account, studyId ?? "");
    } catch (error) {
      const isRefused = error instanceof ApiError && error.status === 401;
      // The refresh token is still there when it only couldn't be used, as without a network.
      if (isRefused && !(await recallAccount(account.apiBaseUrl, null))) {
        throw new SignInNeededError();
      }
      throw error;
    }
  }

  /** The notes of another study in the folder's place would look like changes to those of this one. */
  async #assertFolderIsOurs(): Promise<void> {
    await assertStudyIsThere(this.studyRoot);
    const config = await readConfig(this.studyRoot);
    if (config?.studyId !== this.config.studyId) {
      throw new Error("Another study is in this one's folder.");
    }
  }

  async #look(look: (sync: NoteSync) => Promise<void>): Promise<void> {
    await this.#work(look);
    this.#planRetry();
  }

  async #work(step: (sync: NoteSync) => Promise<void>): Promise<void> {
    const sync = this.#sync;
    if (!sync || this.#isStopped || !this.#findAccount()) return;
    const running = step(sync).then(
      () => {
        this.#hasFailed = false;
      },
      (error: Error) => {
        this.#hasFailed = true;
        if (error instanceof NotesLostError) return this.#halt(error);
        const needsPerson = error instanceof SignInNeededError || error instanceof StudyGoneError;
        return this.#fail(error.message, needsPerson ? { needsPerson } : {});
      },
    );
    this.#steps.add(running);
    await running;
    this.#steps.delete(running);
    if (!this.#isStopped) this.#folder?.keeper.saveSoon();
  }

  #planRetry(): void {
    if (this.#isStopped || this.#isLooking || this.#retries.isWaiting) return;
    if (this.#hasFailed || this.#sync?.isBehind) {
      this.#retries.schedule(() => void this.#lookAround());
      return;
    }
    this.#retries.reset();
    this.#told.clear();
    if (this.#status.phase !== "error") return;
    const isConnected = this.#socket?.readyState === WebSocket.OPEN;
    this.setStatus({ phase: isConnected ? "connected" : "offline", errorMessage: null });
  }

  /** Ends the work, and leaves its status to tell why. */
  async #halt(error: Error): Promise<void> {
    this.#fail(error.message, { needsPerson: true });
    await this.#end();
    if (error instanceof NotesLostError && error.side === "service") this.#awaitNotes();
  }

  /** Another machine may upload them again. Until then nothing is changed, nor told once more. */
  #awaitNotes(): void {
    this.#returns.schedule(async () => {
      const areLost = await this.#sync?.hasServiceLostNotes().catch(() => true);
      if (!this.isHalted) return; // somebody has stopped it meanwhile
      if (areLost) this.#awaitNotes();
      else this.onNotesBack();
    });
  }

  async #end(): Promise<void> {
    this.#isStopped = true;
    for (const timer of this.#scheduledPushes.values()) clearTimeout(timer);
    this.#scheduledPushes.clear();
    clearTimeout(this.#deletions);
    clearTimeout(this.#catchUps);
    this.#reconnects.cancel();
    this.#retries.cancel();
    this.#returns.cancel();
    this.#socket?.close();
    this.#socket = null;
    await this.#closeWatcher();
    const folder = this.#folder;
    this.#folder = null;
    if (!folder) return;
    await folder.keeper.save().catch(({ message }) => this.#log("[sync]", message));
    // Steps under way still need the state. Nobody waits for them, as the service may be slow.
    void Promise.all(this.#steps).then(() => folder.close().catch(() => {}));
  }

  async #closeWatcher(): Promise<void> {
    const watcher = this.#watcher;
    this.#watcher = null;
    this.#tellReady();
    await watcher?.close();
  }

  /** The account, if it is the one that this study is linked to: no other service gets its notes. */
  #findAccount(): SyncCredentials | null {
    const account = getCachedCreds();
    return account?.apiBaseUrl === this.config.apiBaseUrl ? account : null;
  }

  /** Of notes that wait to be sent, and of those under way. */
  #countPushes(): number {
    return this.#scheduledPushes.size + (this.#sync?.unfinishedCount ?? 0);
  }

  #report(event: Omit<SyncEvent, "studyRoot">): void {
    const { type, path = "", detail = "" } = event;
    this.#emit(event);
    const updatedAt = this.#folder?.keeper.state.files[path]?.serverUpdatedAt;
    const lastSyncedAt = updatedAt || this.#status.lastSyncedAt;
    if (type === "pushed") {
      this.setStatus({ phase: "connected", lastSyncedAt });
      // The watcher doesn't tell of a file that came and went within a moment.
      if (this.#isLooking) this.#lookSoon();
    } else if (type === "pulled") {
      this.setStatus({ lastSyncedAt });
    } else if (type === "conflict") {
      this.setStatus({ conflictCount: this.#status.conflictCount + 1, lastSyncedAt });
    } else if (type === "error" && !this.#unfitNames.has(path)) {
      this.#log("[sync] a note can't be synced:", detail);
      if (!this.#applying.has(path)) this.setStatus({ phase: "error", errorMessage: detail });
    }
  }

  /** The machine that has made the note hears its name from the service, too. */
  async #tellRefusedName(path: string): Promise<void> {
    const isFromHere = await exists(join(this.studyRoot, path)).catch(() => false);
    if (!isFromHere) this.#tellUnfitName(path);
  }

  /** Only this machine knows, so it says so: once for all such notes, with their number. */
  #tellUnfitName(path: string): void {
    if (this.#unfitNames.has(path)) return;
    this.#unfitNames.add(path);
    const [first = path] = this.#unfitNames;
    const otherCount = this.#unfitNames.size - 1;
    const detail =
      otherCount === 0
        ? `“${noteName(first)}” from another machine can't have its name here. Rename it there.`
        : `“${noteName(first)}” and ${otherCount} more from another machine can't have their names here. Rename them there.`;
    this.#emit({ type: "notice", path: first, detail });
  }

  #fail(message: string, options: Pick<SyncEvent, "needsPerson">): void {
    if (!this.#told.has(message)) this.#emit({ type: "error", detail: message, ...options });
    this.#log("[sync]", message);
    this.setStatus({ phase: "error", errorMessage: message });
  }

  #log(context: string, message: string): void {
    if (!this.#told.has(message)) console.error(context, message);
    this.#told.add(message);
  }

  #emit(event: Omit<SyncEvent, "studyRoot">): void {
    emitEvent({ studyRoot: this.studyRoot, ...event });
  }
}

/** Ends a connection that doesn't answer any more. Returns the way to stop watching it. */
function keepAlive(socket: WebSocket): () => void {
  let isAlive = true;
  socket.on("pong", () => {
    isAlive = true;
  });
  const timer = setInterval(() => {
    if (!isAlive) return socket.terminate();
    isAlive = false;
    socket.ping();
    giveUpOldRequests(LONGEST_REQUEST_MS);
  }, HEARTBEAT_MS);
  return () => clearInterval(timer);
}
