/*
 * Runs the settings store against a real file in a fresh folder for each test. Changes come in on
 * two ways, from the back end through `updateSettings` and from the window as a whole record, and
 * the tests look at what the file holds afterwards. They cover the order of changes, which side
 * owns which keys, and what happens to a file that is missing, invalid or unreadable. The early
 * theme reader is checked on the same files, as it must agree with the store.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AppSettings, defaultSettings } from "../../shared/settings";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { allHandlersReady, answerRequest } from "../frame/ipc";
import { registerSettingsHandlers } from "./handlers";
import { readStoredTheme } from "./settings-file";
import {
  readSettingsFromDisk,
  settingsPath,
  updateSettings,
  writeSettingsFromRenderer,
} from "./store";

const key = { id: "6f0c", label: "Home", addedAt: 1_700_000_000_000 };
const model = {
  id: "hf:someone/model/a.gguf",
  url: "https://hub.example/a.gguf",
  filename: "a.gguf",
  displayName: "A",
  quantLabel: "Q4_K_M",
  sizeBytes: 4e9,
  defaultContext: 8192,
  nativeContextMax: 32768,
  source: "huggingface" as const,
  addedAt: 1_700_000_000_000,
};

let folder: string;

// The folders have to be set before anything else, since `settingsPath` asks for them at each
// call.
beforeEach(async () => {
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
});

afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Writes past the chain and its checks, so a test can put down partial or illegal records.
 */
const store = (settings: unknown) => writeFile(settingsPath(), JSON.stringify(settings));
const stored = async () => JSON.parse(await readFile(settingsPath(), "utf-8"));

test("reads the defaults where there is no file, and makes none", async () => {
  expect(await readSettingsFromDisk()).toEqual(defaultSettings());
  expect(readStoredTheme(folder)).toBe("dark");
  expect(await readdir(folder)).toEqual([]);
});

test("lets every writer build on what the one before it wrote", async () => {
  const fromWindow: AppSettings = { ...defaultSettings(), theme: "light" };
  // All three start without waiting for each other. The window's record still has the default
  // model settings, yet "small" survives, because that step reads the file again and keeps the
  // back end's keys. The third step then adds its model to a record that already has the light
  // theme.
  await Promise.all([
    updateSettings((settings) => {
      settings.llamaActiveModel = "small";
    }),
    writeSettingsFromRenderer(fromWindow),
    updateSettings((settings) => {
      settings.llamaCustomModels.push(model);
    }),
  ]);
  expect(await stored()).toEqual({
    ...fromWindow,
    llamaActiveModel: "small",
    llamaCustomModels: [model],
  });
  expect(readStoredTheme(folder)).toBe("light");
});

test("goes on after a change that failed", async () => {
  // The record is checked after the change and before the write, so NaN never reaches the file,
  // where JSON would turn it into `null`.
  const failed = updateSettings((settings) => {
    settings.editorFontSize = Number.NaN;
  });
  // Asked for before the first failure is awaited, so it shows that a rejected step doesn't block
  // those queued behind it.
  const next = updateSettings((settings) => {
    settings.editorFontSize = 20;
  });
  await expect(failed).rejects.toThrow("invalid settings payload");
  expect((await next).editorFontSize).toBe(20);
  expect((await stored()).editorFontSize).toBe(20);
});

test("keeps from the window what the back end alone changes, and what the window doesn't know", async () => {
  const openai = { enabled: true, credentials: [key] };
  const anthropic = { enabled: true, credentials: [] };
  await store({
    ...defaultSettings(),
    paperColor: "sand",
    llamaCustomModels: [model],
    llamaActiveModel: model.id,
    transcriptionActiveModel: "base",
    ai: { defaultProvider: "openai", defaultModel: "large", providers: { openai, anthropic } },
  });

  // A key that the window made up; it must appear nowhere in the file afterwards.
  const other = { ...key, id: "stolen" };
  await writeSettingsFromRenderer({
    ...defaultSettings(),
    ai: {
      defaultProvider: "openai-compat",
      providers: {
        openai: { enabled: false, credentials: [other] },
        "openai-compat": { enabled: true, credentials: [other] },
      },
    },
  });

  // The window decides whether a provider is enabled, but the credentials come from the file:
  // "openai" is switched off and keeps its key, and the new "openai-compat" starts with none.
  // "anthropic" stays although the window left it out. The default model "large" goes, because
  // apart from the providers the window's AI settings replace the stored ones.
  expect(await stored()).toEqual({
    ...defaultSettings(),
    paperColor: "sand",
    llamaCustomModels: [model],
    llamaActiveModel: model.id,
    transcriptionActiveModel: "base",
    ai: {
      defaultProvider: "openai-compat",
      providers: {
        openai: { enabled: false, credentials: [key] },
        "openai-compat": { enabled: true, credentials: [] },
        anthropic,
      },
    },
  });
});

test("refuses an illegal record from the window and leaves the file alone", async () => {
  await store({ theme: "light" });
  const illegal = { ...defaultSettings(), videoRecordingFrameRate: 25 };
  await expect(writeSettingsFromRenderer(illegal)).rejects.toThrow("invalid settings payload");
  // Still the partial record: had anything been written, the defaults would have been filled in.
  expect(await stored()).toEqual({ theme: "light" });
});

test("copies an invalid file before it is replaced", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const text = '{ "theme": "blue", "editorFontSize": 22 }';
  await writeFile(settingsPath(), text);
  // Reading an invalid file gives defaults and leaves it in place; the copy is made only when a
  // write is about to replace it.
  expect(await readSettingsFromDisk()).toEqual(defaultSettings());
  expect(readStoredTheme(folder)).toBe("dark");

  await writeSettingsFromRenderer({ ...defaultSettings(), theme: "light" });
  // By now the file is valid, so this second write must not make another copy.
  await writeSettingsFromRenderer({ ...defaultSettings(), theme: "system" });

  const copies = (await readdir(folder)).filter((name) => name !== "settings.json");
  expect(copies).toEqual([expect.stringMatching(/^settings\.json\.invalid-\d+$/)]);
  expect(await readFile(join(folder, String(copies[0])), "utf-8")).toBe(text);
  expect((await stored()).theme).toBe("system");
});

test("changes nothing while the file can't be read, and gives the window no defaults for it", async () => {
  registerSettingsHandlers();
  allHandlersReady();
  const ask = (name: string, ...args: unknown[]) => answerRequest({ send() {} }, name, args);
  // A missing file is no failure, so here the window does get the defaults.
  expect(await ask("settings:read")).toEqual(defaultSettings());

  await mkdir(settingsPath()); // a folder fails for every user, root included
  expect(await readSettingsFromDisk()).toEqual(defaultSettings());
  await expect(ask("settings:read")).rejects.toThrow("can't be read");
  await expect(ask("settings:write", defaultSettings())).rejects.toThrow("can't be read");
  // Even a change that does nothing fails, because the step reads before it calls the change.
  await expect(updateSettings(() => {})).rejects.toThrow("can't be read");
  // The failed writes have left neither a copy nor a temporary file behind.
  expect(await readdir(folder)).toEqual(["settings.json"]);
});
