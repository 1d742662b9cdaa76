import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AppSettings, defaultSettings } from "../../shared/settings";
import { SettingsStore } from "./settings-store";

const openai = {
  enabled: true,
  baseUrl: "https://ai.example",
  credentials: [{ id: "6f0c", label: "Home", addedAt: 1 }],
};

/** What the person has stored: nothing in it is a default. */
const STORED: AppSettings = {
  ...defaultSettings(),
  theme: "light",
  editorFontSize: 22,
  hotkeys: { "palette:open": "Mod+K" },
  ai: { defaultProvider: "openai", providers: { openai } },
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A store and the back end behind it, whose answers take 10 ms and which may fail. */
function createStore() {
  const backEnd = {
    file: STORED,
    isBroken: false,
    read: vi.fn(() => answer(() => backEnd.file)),
    write: vi.fn((settings: AppSettings) =>
      answer(() => {
        backEnd.file = settings;
      }),
    ),
  };
  async function answer<Value>(value: () => Value): Promise<Value> {
    const { isBroken } = backEnd;
    await new Promise((resolve) => setTimeout(resolve, 10));
    if (isBroken) throw new Error("disk error");
    return value();
  }
  const store = new SettingsStore(backEnd, defaultSettings());
  const shown = () => store.getState().settings;
  const change = (keys: Partial<AppSettings>) =>
    store.change((current) => ({ ...current, ...keys }), shown());
  return { store, backEnd, shown, change };
}

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test("reads once for all, with the defaults on show meanwhile", async () => {
  const { store, backEnd } = createStore();
  const reads = [store.loadFromDisk(), store.loadFromDisk()];
  expect(store.getState()).toMatchObject({ settings: defaultSettings(), isLoading: true });
  await wait(10);
  expect(await Promise.all(reads)).toEqual([STORED, STORED]);
  expect(store.getState()).toMatchObject({ settings: STORED, isLoading: false });
  expect(backEnd.read).toHaveBeenCalledTimes(1);
});

test("shows a change at once and writes a burst of them as one record", async () => {
  const { store, backEnd, shown, change } = createStore();
  await Promise.all([store.loadFromDisk(), wait(10)]);
  change({ sourceMode: true });
  change({ editorFontSize: 12 });
  store.change((current) => current, shown());
  expect(shown()).toEqual({ ...STORED, sourceMode: true, editorFontSize: 12 });
  await wait(299);
  expect(backEnd.write).toHaveBeenCalledTimes(0);
  await wait(500);
  expect(backEnd.write.mock.calls).toEqual([[shown()]]);
  expect(store.getState().isDirty).toBe(false);
});

test("lays a change made before the first read over what is stored", async () => {
  const { store, backEnd, shown, change } = createStore();
  void store.loadFromDisk();
  change({ editorFontSize: 18 });
  expect(shown().editorFontSize).toBe(18);
  const whole = structuredClone(shown()); // as from a form that was drawn with the defaults
  whole.hotkeys["vault:new-note"] = "Mod+J";
  whole.ai.providers.openai = { enabled: false, credentials: [] }; // the back end keeps the keys
  store.change(whole, shown());
  await wait(1000);
  expect(backEnd.file).toEqual({
    ...STORED,
    editorFontSize: 18,
    hotkeys: { "palette:open": "Mod+K", "vault:new-note": "Mod+J" },
    ai: {
      defaultProvider: "openai",
      providers: { openai: { ...openai, enabled: false, credentials: [] } },
    },
  });
  expect(shown()).toEqual(backEnd.file);
  expect(backEnd.read).toHaveBeenCalledTimes(1);
});

test("writes nothing after a failed read until it has read what is stored", async () => {
  const { store, backEnd, shown, change } = createStore();
  backEnd.isBroken = true;
  await Promise.all([store.loadFromDisk(), wait(10)]);
  expect(store.getState()).toMatchObject({ settings: defaultSettings(), isLoading: false });
  change({ sourceMode: true });
  await wait(1000);
  expect(store.getState().writeError).toEqual(new Error("disk error"));
  expect(backEnd.write).toHaveBeenCalledTimes(0);

  backEnd.isBroken = false;
  await Promise.all([store.flush(), wait(100)]);
  expect(backEnd.file).toEqual({ ...STORED, sourceMode: true });
  expect(shown()).toEqual(backEnd.file);
  expect(store.getState().writeError).toBeNull();
});

test("takes from a whole record only what differs from the one it was made from", async () => {
  const { store, shown, change } = createStore();
  await Promise.all([store.loadFromDisk(), wait(10)]);
  const madeFrom = shown();
  change({ editorFontSize: 12 });
  store.change({ ...madeFrom, sourceMode: true }, madeFrom);
  expect(shown()).toEqual({ ...STORED, editorFontSize: 12, sourceMode: true });
});

test("stores what waits before it reads again, and keeps what is changed meanwhile", async () => {
  const { store, backEnd, shown, change } = createStore();
  await Promise.all([store.loadFromDisk(), wait(10)]);
  change({ sourceMode: true });
  void store.reload();
  await wait(12);
  backEnd.file = { ...backEnd.file, llamaActiveModel: "small" }; // as the back end does
  change({ spellcheck: false });
  await wait(1000);
  const expected = { ...STORED, sourceMode: true, llamaActiveModel: "small", spellcheck: false };
  expect(shown()).toEqual(expected);
  expect(backEnd.file).toEqual(expected);
});

test("sends the newest record before the window closes, even while another write runs", async () => {
  const { store, backEnd, shown, change } = createStore();
  await Promise.all([store.loadFromDisk(), wait(10)]);
  change({ sourceMode: true });
  void store.flush();
  await wait(5);
  change({ spellcheck: false });
  store.finish();
  expect(backEnd.write).toHaveBeenCalledTimes(2);
  expect(backEnd.write).toHaveBeenLastCalledWith(shown());
});
