import { COMMANDS } from "./commands";

export const SETTINGS_FORMAT_VERSION = 1;

/** Every preference of the person, for all studies. */
export interface AppSettings {
  version: typeof SETTINGS_FORMAT_VERSION;
  theme: ThemeMode;
  /** In pixels. */
  editorFontSize: number;
  /** As a multiple of the font size. */
  editorLineHeight: number;
  sourceMode: boolean;
  showLineNumbers: boolean;
  smartTypography: boolean;
  spellcheck: boolean;
  hotkeys: HotkeyMap;
  newNoteLocation: FileLocation;
  newAttachmentLocation: FileLocation;
  confirmBeforeDelete: boolean;
  showHiddenFiles: boolean;
  /** Patterns, separated by commas. */
  excludedPaths: string;
  bibleFontSize: number;
  bibleLineHeight: number;
  showVerseNumbers: boolean;
  showTopicVerseHighlights: boolean;
  /** Id of a translation. */
  defaultBibleTranslation: string;
  graphLinkDistance: number;
  graphMinNodeDegree: number;
  graphPhysicsEnabled: boolean;
  graphShowTopicColors: boolean;
  autoGenerateTopicColors: boolean;
  showVerseRibbons: boolean;
  topicOverviewVerseLimit: number;
  defaultNoteTemplate: string;
  verseAutocomplete: boolean;
  audioRecordingLocation: FileLocation;
  /** With it the names of new recordings begin. */
  audioRecordingPrefix: string;
  audioRecordingFormat: RecordingFormat;
  videoRecordingLocation: FileLocation;
  videoRecordingPrefix: string;
  videoRecordingFormat: RecordingFormat;
  videoRecordingResolution: VideoResolution;
  videoRecordingFrameRate: VideoFrameRate;
  recordingEchoCancellation: boolean;
  recordingNoiseSuppression: boolean;
  recordingAutoGain: boolean;
  /** Id of the transcription model in use. Only the back end changes it. */
  transcriptionActiveModel: string | null;
  /** A language code, or "auto". */
  transcriptionLanguage: string;
  transcriptionAutoRun: boolean;
  transcriptionPlacement: TranscriptPlacement;
  transcriptionShowTimestamps: boolean;
  /** Id of the offline AI model in use. Only the back end changes it. */
  llamaActiveModel: string | null;
  /** The context window, in tokens, for each model id that has one of its own. */
  llamaContextOverrides: Record<string, number>;
  /** Only the back end changes them. */
  llamaCustomModels: LlamaCustomModel[];
  aiLocalResourceMode: AiLocalResourceMode;
  ai: AiSettings;
  saveDebounceMs: number;
  maxRecentFiles: number;
}

export type ThemeMode = "dark" | "light" | "system";
export type RecordingFormat = "auto" | "compatible";
export type VideoResolution = "480p" | "720p" | "1080p";
export type VideoFrameRate = 24 | 30 | 60;
export type TranscriptPlacement = "callout-below" | "sidecar-md" | "replace-embed";
export type AiLocalResourceMode = "auto-fit" | "max-offload" | "manual";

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
  return {
    version: SETTINGS_FORMAT_VERSION,
    theme: "dark",
    editorFontSize: 15,
    editorLineHeight: 1.7,
    sourceMode: false,
    showLineNumbers: false,
    smartTypography: true,
    spellcheck: true,
    hotkeys: { ...DEFAULT_HOTKEYS },
    newNoteLocation: { mode: "study-root", path: "" },
    newAttachmentLocation: { mode: "specified", path: "attachments" },
    confirmBeforeDelete: true,
    showHiddenFiles: false,
    excludedPaths: "",
    bibleFontSize: 16,
    bibleLineHeight: 1.8,
    showVerseNumbers: true,
    showTopicVerseHighlights: true,
    defaultBibleTranslation: "kjv",
    graphLinkDistance: 2,
    graphMinNodeDegree: 1,
    graphPhysicsEnabled: true,
    graphShowTopicColors: true,
    autoGenerateTopicColors: true,
    showVerseRibbons: true,
    topicOverviewVerseLimit: 50,
    defaultNoteTemplate: "",
    verseAutocomplete: true,
    audioRecordingLocation: { mode: "specified", path: "recordings" },
    audioRecordingPrefix: "Recording",
    audioRecordingFormat: "auto",
    videoRecordingLocation: { mode: "specified", path: "recordings" },
    videoRecordingPrefix: "Video Recording",
    videoRecordingFormat: "auto",
    videoRecordingResolution: "720p",
    videoRecordingFrameRate: 30,
    recordingEchoCancellation: true,
    recordingNoiseSuppression: true,
    recordingAutoGain: true,
    transcriptionActiveModel: null,
    transcriptionLanguage: "auto",
    transcriptionAutoRun: false,
    transcriptionPlacement: "callout-below",
    transcriptionShowTimestamps: false,
    llamaActiveModel: null,
    llamaContextOverrides: {},
    llamaCustomModels: [],
    aiLocalResourceMode: "auto-fit",
    ai: { defaultProvider: "llama", providers: {} },
    saveDebounceMs: 500,
    maxRecentFiles: 20,
  };
}

/** Whether every preference is there with a legal value. Keys unknown here are welcome. */
export function isAppSettings(value: unknown): value is AppSettings {
  return isRecord(value) && Object.entries(LEGAL).every(([key, isLegal]) => isLegal(value[key]));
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
  (...legal: unknown[]) =>
  (value: unknown) =>
    legal.includes(value);

const isThemeMode = isOneOf("dark", "light", "system");
const isRecordingFormat = isOneOf("auto", "compatible");
const isVideoResolution = isOneOf("480p", "720p", "1080p");
const isVideoFrameRate = isOneOf(24, 30, 60);
const isTranscriptPlacement = isOneOf("callout-below", "sidecar-md", "replace-embed");
const isAiLocalResourceMode = isOneOf("auto-fit", "max-offload", "manual");
const isFileLocationMode = isOneOf("study-root", "current-folder", "specified");
const isActiveWhisperModel = isStringOrNull;
const isActiveLlamaModel = isStringOrNull;

function isHotkeyMap(value: unknown): boolean {
  return isRecord(value) && Object.values(value).every(isString);
}

function isFileLocation(value: unknown): boolean {
  return isRecord(value) && isFileLocationMode(value.mode) && isString(value.path);
}

function isLlamaContextOverrides(value: unknown): boolean {
  return isRecord(value) && Object.values(value).every((size) => isNumber(size) && size > 0);
}

function isCustomLlamaModel(value: unknown): boolean {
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

function isAiSettings(value: unknown): boolean {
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

/** The check of each preference. */
const LEGAL: Record<keyof AppSettings, (value: unknown) => boolean> = {
  version: isOneOf(SETTINGS_FORMAT_VERSION),
  theme: isThemeMode,
  editorFontSize: isNumber,
  editorLineHeight: isNumber,
  sourceMode: isBoolean,
  showLineNumbers: isBoolean,
  smartTypography: isBoolean,
  spellcheck: isBoolean,
  hotkeys: isHotkeyMap,
  newNoteLocation: isFileLocation,
  newAttachmentLocation: isFileLocation,
  confirmBeforeDelete: isBoolean,
  showHiddenFiles: isBoolean,
  excludedPaths: isString,
  bibleFontSize: isNumber,
  bibleLineHeight: isNumber,
  showVerseNumbers: isBoolean,
  showTopicVerseHighlights: isBoolean,
  defaultBibleTranslation: isString,
  graphLinkDistance: isNumber,
  graphMinNodeDegree: isNumber,
  graphPhysicsEnabled: isBoolean,
  graphShowTopicColors: isBoolean,
  autoGenerateTopicColors: isBoolean,
  showVerseRibbons: isBoolean,
  topicOverviewVerseLimit: isNumber,
  defaultNoteTemplate: isString,
  verseAutocomplete: isBoolean,
  audioRecordingLocation: isFileLocation,
  audioRecordingPrefix: isString,
  audioRecordingFormat: isRecordingFormat,
  videoRecordingLocation: isFileLocation,
  videoRecordingPrefix: isString,
  videoRecordingFormat: isRecordingFormat,
  videoRecordingResolution: isVideoResolution,
  videoRecordingFrameRate: isVideoFrameRate,
  recordingEchoCancellation: isBoolean,
  recordingNoiseSuppression: isBoolean,
  recordingAutoGain: isBoolean,
  transcriptionActiveModel: isActiveWhisperModel,
  transcriptionLanguage: isString,
  transcriptionAutoRun: isBoolean,
  transcriptionPlacement: isTranscriptPlacement,
  transcriptionShowTimestamps: isBoolean,
  llamaActiveModel: isActiveLlamaModel,
  llamaContextOverrides: isLlamaContextOverrides,
  llamaCustomModels: (value) => Array.isArray(value) && value.every(isCustomLlamaModel),
  aiLocalResourceMode: isAiLocalResourceMode,
  ai: isAiSettings,
  saveDebounceMs: isNumber,
  maxRecentFiles: isNumber,
};
