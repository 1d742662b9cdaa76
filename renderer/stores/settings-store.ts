import type { Api } from "../../shared/bridge-contract";
import { type AppSettings, isRecord } from "../../shared/settings";
import { DeferredMutation } from "./deferred-mutation";
import { Store } from "./store";

const WRITE_DEBOUNCE_MS = 300;

export interface SettingsState {
  /** The defaults, until the stored ones have been read. */
  settings: AppSettings;
  /** Whether the first read still runs. */
  isLoading: boolean;
  /** Whether a change isn't stored yet. */
  isDirty: boolean;
  /** Why the last write failed; `null` when it didn't. */
  writeError: Error | null;
}

/** A whole new record, or a function that makes it from the current one. */
export type SettingsUpdate = AppSettings | ((current: AppSettings) => AppSettings);

/**
 * The window's one copy of the settings. A change shows at once and is written a little later,
 * always on top of a record that the back end really gave: never are the defaults, which stand in
 * for it until then, written over what the person has stored.
 */
export class SettingsStore extends Store<SettingsState> {
  #backEnd: Api["settings"];
  #settings: AppSettings;
  /** What `#settings` was made from. */
  #basis: "nothing yet" | "defaults" | "stored" = "nothing yet";
  #firstRead: Promise<void> | null = null;
  /** The changes that no write has carried yet, oldest first. */
  #newChanges: { from: AppSettings; to: AppSettings }[] = [];
  #endedWrites = 0;
  #writer = new DeferredMutation<AppSettings>({
    debounceMs: WRITE_DEBOUNCE_MS,
    mutationFn: () => this.#write(),
    onError: (_settings, error) => console.error("[settings] write failed", error),
  });

  /** `defaults` are shown until the stored settings have been read. */
  constructor(backEnd: Api["settings"], defaults: AppSettings) {
    super({ settings: defaults, isLoading: true, isDirty: false, writeError: null });
    this.#backEnd = backEnd;
    this.#settings = defaults;
    this.#writer.subscribe(() => this.#notify());
  }

  /** Reads the stored settings the first time; never fails. */
  loadFromDisk = async (): Promise<AppSettings> => {
    this.#firstRead ??= this.#read().catch((error) => {
      console.error("[settings] read failed", error);
      if (this.#basis === "nothing yet") this.#basis = "defaults";
      this.#notify();
    });
    await this.#firstRead;
    return this.#settings;
  };

  /**
   * Shows a change to everyone and stores it soon. Of a whole record only that counts in which it
   * differs from `madeFrom`, so it can't undo what others have changed since.
   */
  change(update: SettingsUpdate, madeFrom: AppSettings): void {
    const from = this.#settings;
    const to = typeof update === "function" ? update(from) : carryOver(madeFrom, update, from);
    if (to === from) return;
    this.#newChanges.push({ from, to });
    this.#settings = to;
    this.#writer.schedule(to);
  }

  /** Resolves when all is stored, or couldn't be; what failed before is tried once more. */
  flush = (): Promise<void> => {
    this.#retryFailedWrite();
    return this.#writer.flush();
  };

  /** Sends all that isn't stored yet before it returns, as the window is about to close. */
  finish = (): void => {
    this.#retryFailedWrite();
    this.#writer.finish();
  };

  /** Reads what the back end has changed. */
  reload = async (): Promise<void> => {
    await this.flush();
    await this.#read().catch((error) => console.error("[settings] reload failed", error));
  };

  async #read(): Promise<void> {
    const endedWrites = this.#endedWrites;
    const stored = await this.#backEnd.read();
    if (endedWrites !== this.#endedWrites) return this.#read(); // the answer may be older than they
    this.#settings = this.#newChanges.reduce(
      (settings, { from, to }) => carryOver(from, to, settings),
      stored,
    );
    this.#basis = "stored";
    this.#notify();
  }

  /** Writes the newest record, not the one of the moment at which the write was asked for. */
  async #write(): Promise<void> {
    if (this.#basis === "nothing yet") await this.loadFromDisk();
    if (this.#basis === "defaults") await this.#read();
    // From here on nothing may wait: a closing window sends only what it sends at once.
    const carried = new Set(this.#newChanges);
    try {
      await this.#backEnd.write(this.#settings);
    } finally {
      this.#newChanges = this.#newChanges.filter((change) => !carried.has(change));
      this.#endedWrites += 1;
    }
  }

  #retryFailedWrite(): void {
    if (this.getState().writeError) this.#writer.schedule(this.#settings);
  }

  #notify(): void {
    const { isDirty, error } = this.#writer.getState();
    const isLoading = this.#basis === "nothing yet";
    this.setState({ settings: this.#settings, isLoading, isDirty, writeError: error });
  }
}

/** `onto` with all that differs between `from` and `to`, key by key and as deep as records go. */
function carryOver<Value>(from: Value, to: Value, onto: Value): Value {
  if (from === to) return onto;
  if (from === onto || !isRecord(to) || !isRecord(onto)) return to;
  const before: Record<string, unknown> = isRecord(from) ? from : {};
  const result: Record<string, unknown> = { ...onto };
  for (const key of Object.keys({ ...before, ...to })) {
    if (JSON.stringify(before[key]) === JSON.stringify(to[key])) continue;
    if (key in to) result[key] = carryOver(before[key], to[key], onto[key]);
    else delete result[key];
  }
  return result as Value;
}
