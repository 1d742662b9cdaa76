import { copyFile, readFile } from "node:fs/promises";
import { join } from "node:path";
import { SerialQueue } from "../../shared/serial-queue";
import {
  type AppSettings,
  defaultSettings,
  isAppSettings,
  type ProviderSettings,
} from "../../shared/settings";
import { atomicWriteJson } from "../frame/atomic-write";
import { appFolders } from "../frame/folders";
import { parseSettings, SETTINGS_FILE } from "./settings-file";

/**
 * Every change of the file is one step of this chain, which reads, changes and writes: so no change
 * can undo another.
 */
export const settingsChain = new SerialQueue();

export function settingsPath(): string {
  return join(appFolders().userData, SETTINGS_FILE);
}

/**
 * The settings as they stand. Never fails: in place of a file that is missing, broken or can't be
 * read come the defaults. Who wants to change them calls `updateSettings`.
 */
export function readSettingsFromDisk(): Promise<AppSettings> {
  return readSettingsToChange().catch(defaultSettings);
}

/**
 * The same for those who will write the record back, now or later. It fails when the file is there
 * but can't be read, because with the defaults they would replace everything in it.
 */
export async function readSettingsToChange(): Promise<AppSettings> {
  const text = await readSettingsText();
  return (text === null ? null : parseSettings(text)) ?? defaultSettings();
}

/** Changes the settings in place, after all changes asked for before, and returns them as written. */
export function updateSettings(mutate: (settings: AppSettings) => void): Promise<AppSettings> {
  return settingsChain.run(async () => {
    const settings = await readSettingsToChange();
    mutate(settings);
    await writeSettingsToDisk(settings);
    return settings;
  });
}

/** Stores the window's record, except for what the back end alone changes. */
export function writeSettingsFromRenderer(incoming: unknown): Promise<void> {
  return settingsChain.run(async () => {
    if (!isAppSettings(incoming)) throw new Error("invalid settings payload");
    const current = await readSettingsToChange();
    await writeSettingsToDisk({
      ...current, // for the keys of a newer version, should the window not have them
      ...incoming,
      ai: { ...incoming.ai, providers: mergeProviders(current, incoming) },
      llamaCustomModels: current.llamaCustomModels,
      llamaActiveModel: current.llamaActiveModel,
      transcriptionActiveModel: current.transcriptionActiveModel,
    });
  });
}

/** Writes the whole record; only a step of the settings chain may call it. */
async function writeSettingsToDisk(settings: AppSettings): Promise<void> {
  if (!isAppSettings(settings)) throw new Error("invalid settings payload");
  await keepInvalidFile();
  await atomicWriteJson(settingsPath(), settings);
}

/** The window's providers, each with its stored keys, and those that only the file has. */
function mergeProviders(
  current: AppSettings,
  incoming: AppSettings,
): Record<string, ProviderSettings> {
  const stored = current.ai.providers;
  const edited = Object.entries(incoming.ai.providers).map(([id, provider]) => [
    id,
    { ...provider, credentials: stored[id]?.credentials ?? [] },
  ]);
  return { ...stored, ...Object.fromEntries(edited) };
}

/**
 * Copies a file that can't be understood before it is replaced: one mistyped value is no reason to
 * lose the rest.
 */
async function keepInvalidFile(): Promise<void> {
  const text = await readSettingsText();
  if (text === null || parseSettings(text)) return;
  const copy = `${settingsPath()}.invalid-${Date.now()}`;
  await copyFile(settingsPath(), copy);
  console.warn(`[settings] the settings file is invalid and will be replaced; a copy is ${copy}`);
}

/** `null` when there is no file. */
async function readSettingsText(): Promise<string | null> {
  try {
    return await readFile(settingsPath(), "utf-8");
  } catch (cause) {
    const { code } = cause as NodeJS.ErrnoException;
    if (code === "ENOENT") return null;
    throw new Error(`The settings file can't be read (${code}): ${settingsPath()}`, { cause });
  }
}
