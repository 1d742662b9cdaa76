import { COMMANDS } from "./commands";

const SETTINGS_FORMAT_VERSION = 1;

/** Every preference of the person, for all studies. `PREFERENCES` tells of each. */
export type AppSettings = {
  [Key in keyof typeof PREFERENCES]: (typeof PREFERENCES)[Key]["usual"];
};

export type ThemeMode = AppSettings["theme"];
export type RecordingFormat = AppSettings["audioRecordingFormat"];
export type VideoResolution = AppSettings["videoRecordingResolution"];

/** By the `hotkeyId` of their commands, in the form of `shared/hotkeys.ts`: "Mod+N". */
export type HotkeyMap = Record<string, string>;

/** Where new files go. */
export interface FileLocation {
  mode: "study-root" | "current-folder" | "specified";
  /** The folder for "specified", relative to the study. */
  path: string;
}

export interface AiSettings {
  /** "llama" is the offline AI. */
  defaultProvider: string;
  defaultModel?: string;
  /** By provider id. */
  providers: Record<string, ProviderSettings>;
}

export interface ProviderSettings {
  enabled: boolean;
  baseUrl?: string;
  defaultModel?: string;
  /** Only the back end changes them. */
  credentials: CredentialRef[];
}

/** Names a key of an AI provider. The key itself lies in the system's keychain. */
export interface CredentialRef {
  id: string;
  label: string;
  /** In milliseconds since the epoch. */
  addedAt: number;
}

/** An offline AI model that the person added from the model hub. */
export interface LlamaCustomModel {
  id: string;
  url: string;
  filename: string;
  displayName: string;
  /** How the model was compressed, such as "Q4_K_M". */
  quantLabel: string;
  sizeBytes: number;
  /** In tokens, as is `nativeContextMax`. */
  defaultContext: number;
  nativeContextMax: number;
  source: "huggingface";
  /** In milliseconds since the epoch. */
  addedAt: number;
}

export const DEFAULT_HOTKEYS: HotkeyMap = Object.fromEntries(
  COMMANDS.flatMap(({ hotkeyId, hotkey = "" }) => (hotkeyId ? [[hotkeyId, hotkey]] : [])),
);

export function defaultSettings(): AppSettings {
  const usual = Object.entries(PREFERENCES).map(([key, preference]) => [key, preference.usual]);
  return JSON.parse(JSON.stringify(Object.fromEntries(usual)));
}

/** Whether every preference is there with a legal value. Keys unknown here are welcome. */
export function isAppSettings(value: unknown): value is AppSettings {
  return (
    isRecord(value) &&
    Object.entries(PREFERENCES).every(([key, { isLegal }]) => isLegal(value[key]))
  );
}

/**
 * Lays AI settings as someone stored them over the defaults. What is illegal in them stays so, for
 * `isAppSettings` to refuse.
 */
export function mergeAi(defaultsAi: AiSettings, userAi: unknown): AiSettings {
  const user = isRecord(userAi) ? userAi : {};
  return {
    ...defaultsAi,
    ...user,
    providers: overlay(defaultsAi.providers, user.providers),
  };
}

/** Lays a stored map over the default one. What is no map is handed back for the check to refuse. */
export function overlay<Value>(
  defaults: Record<string, Value>,
  stored: unknown,
): Record<string, Value> {
  if (stored === undefined || stored === null) return { ...defaults };
  return (isRecord(stored) ? { ...defaults, ...stored } : stored) as Record<string, Value>;
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

const isBoolean = (value: unknown) => typeof value === "boolean";
export const isString = (value: unknown) => typeof value === "string";
const isStringOrAbsent = (value: unknown) => value === undefined || isString(value);
export const isStringOrNull = (value: unknown) => value === null || isString(value);
// JSON knows neither infinity nor "not a number": stored, both would come back as null.
const isNumber = (value: unknown): value is number => Number.isFinite(value);
const isOneOf =
  <const Legal>(...legal: Legal[]) =>
  (value: unknown): value is Legal =>
    legal.includes(value as Legal);

const isThemeMode = isOneOf("dark", "light", "system");
const isRecordingFormat = isOneOf("auto", "compatible");
const isVideoResolution = isOneOf("480p", "720p", "1080p");
const isVideoFrameRate = isOneOf(24, 30, 60);
const isTranscriptPlacement = isOneOf("callout-below", "sidecar-md", "replace-embed");
const isAiLocalResourceMode = isOneOf("auto-fit", "max-offload", "manual");
const isFileLocationMode = isOneOf("study-root", "current-folder", "specified");
const isActiveWhisperModel = isStringOrNull;
const isActiveLlamaModel = isStringOrNull;

function isHotkeyMap(value: unknown): value is HotkeyMap {
  return isRecord(value) && Object.values(value).every(isString);
}

function isFileLocation(value: unknown): value is FileLocation {
  return isRecord(value) && isFileLocationMode(value.mode) && isString(value.path);
}

function isLlamaContextOverrides(value: unknown): value is Record<string, number> {
  return isRecord(value) && Object.values(value).every((size) => isNumber(size) && size > 0);
}

function isCustomLlamaModel(value: unknown): value is LlamaCustomModel {
  return (
    isRecord(value) &&
    isString(value.id) &&
    value.id !== "" &&
    [value.url, value.filename, value.displayName, value.quantLabel].every(isString) &&
    [value.sizeBytes, value.defaultContext, value.nativeContextMax, value.addedAt].every(
      isNumber,
    ) &&
    value.source === "huggingface"
  );
}

function isListOfCustomLlamaModels(value: unknown): value is LlamaCustomModel[] {
  return Array.isArray(value) && value.every(isCustomLlamaModel);
}

function isAiSettings(value: unknown): value is AiSettings {
  return (
    isRecord(value) &&
    isString(value.defaultProvider) &&
    isStringOrAbsent(value.defaultModel) &&
    isRecord(value.providers) &&
    Object.values(value.providers).every(isAiProviderSettings)
  );
}

function isAiProviderSettings(value: unknown): boolean {
  return (
    isRecord(value) &&
    isBoolean(value.enabled) &&
    isStringOrAbsent(value.baseUrl) &&
    isStringOrAbsent(value.defaultModel) &&
    Array.isArray(value.credentials) &&
    value.credentials.every(isAiCredentialRef)
  );
}

function isAiCredentialRef(value: unknown): boolean {
  return isRecord(value) && isString(value.id) && isString(value.label) && isNumber(value.addedAt);
}

/** What a preference is at first, and how to tell its legal values, which also gives it its type. */
function preference<Value>(usual: NoInfer<Value>, isLegal: (value: unknown) => value is Value) {
  return { usual, isLegal };
}

/** In the order in which they are stored. */
const PREFERENCES = {
  version: preference(SETTINGS_FORMAT_VERSION, isOneOf(SETTINGS_FORMAT_VERSION)),
  theme: preference("dark", isThemeMode),
  /** In pixels. */
  editorFontSize: preference(15, isNumber),
  /** As a multiple of the font size. */
  editorLineHeight: preference(1.7, isNumber),
  sourceMode: preference(false, isBoolean),
  showLineNumbers: preference(false, isBoolean),
  smartTypography: preference(true, isBoolean),
  spellcheck: preference(true, isBoolean),
  hotkeys: preference(DEFAULT_HOTKEYS, isHotkeyMap),
  newNoteLocation: preference({ mode: "study-root", path: "" }, isFileLocation),
  newAttachmentLocation: preference({ mode: "specified", path: "attachments" }, isFileLocation),
  confirmBeforeDelete: preference(true, isBoolean),
  showHiddenFiles: preference(false, isBoolean),
  /** Patterns, separated by commas. */
  excludedPaths: preference("", isString),
  bibleFontSize: preference(16, isNumber),
  bibleLineHeight: preference(1.8, isNumber),
  showVerseNumbers: preference(true, isBoolean),
  showTopicVerseHighlights: preference(true, isBoolean),
  /** Id of a translation. */
  defaultBibleTranslation: preference("kjv", isString),
  graphLinkDistance: preference(2, isNumber),
  graphMinNodeDegree: preference(1, isNumber),
  graphPhysicsEnabled: preference(true, isBoolean),
  graphShowTopicColors: preference(true, isBoolean),
  autoGenerateTopicColors: preference(true, isBoolean),
  showVerseRibbons: preference(true, isBoolean),
  topicOverviewVerseLimit: preference(50, isNumber),
  defaultNoteTemplate: preference("", isString),
  verseAutocomplete: preference(true, isBoolean),
  audioRecordingLocation: preference({ mode: "specified", path: "recordings" }, isFileLocation),
  /** With it the names of new recordings begin. */
  audioRecordingPrefix: preference("Recording", isString),
  audioRecordingFormat: preference("auto", isRecordingFormat),
  videoRecordingLocation: preference({ mode: "specified", path: "recordings" }, isFileLocation),
  videoRecordingPrefix: preference("Video Recording", isString),
  videoRecordingFormat: preference("auto", isRecordingFormat),
  videoRecordingResolution: preference("720p", isVideoResolution),
  videoRecordingFrameRate: preference(30, isVideoFrameRate),
  recordingEchoCancellation: preference(true, isBoolean),
  recordingNoiseSuppression: preference(true, isBoolean),
  recordingAutoGain: preference(true, isBoolean),
  /** Id of the transcription model in use. Only the back end changes it. */
  transcriptionActiveModel: preference(null, isActiveWhisperModel),
  /** A language code, or "auto". */
  transcriptionLanguage: preference("auto", isString),
  transcriptionAutoRun: preference(false, isBoolean),
  transcriptionPlacement: preference("callout-below", isTranscriptPlacement),
  transcriptionShowTimestamps: preference(false, isBoolean),
  /** Id of the offline AI model in use. Only the back end changes it. */
  llamaActiveModel: preference(null, isActiveLlamaModel),
  /** The context window, in tokens, for each model id that has one of its own. */
  llamaContextOverrides: preference({}, isLlamaContextOverrides),
  /** Only the back end changes them. */
  llamaCustomModels: preference([], isListOfCustomLlamaModels),
  aiLocalResourceMode: preference("auto-fit", isAiLocalResourceMode),
  ai: preference({ defaultProvider: "llama", providers: {} }, isAiSettings),
  saveDebounceMs: preference(500, isNumber),
  maxRecentFiles: preference(20, isNumber),
};
