import type { AiChatEvent, ChatRequest, ToolApprovalDecision } from "./ai/chat";
import type { CredentialTestResult, ProviderModelInfo } from "./ai/keys";
import type { AppInfo, DeepLinkRequest, NavigateTarget, OpenedFile, UpdaterEvent } from "./app";
import type { BibleBook, BibleVerse, PlainVerse, TranslationInfo, VerseRef } from "./bible/records";
import { type BridgeMethod, event, message, request } from "./bridge-types";
import type { CanvasAnswer, FoundCanvas } from "./canvas/saves";
import type { MenuCommands } from "./commands";
import type { GraphControlsPatch, GraphFocusRequest, GraphViewState } from "./graph";
import type { LexiconEntry, LexiconInfo } from "./lexicon";
import type {
  InstalledPack,
  MigrationResult,
  PackCatalog,
  PackManifest,
  PackProgressEvent,
} from "./library";
import type { LinkIndexPortion, LinkIndexSnapshot } from "./links/records";
import type {
  HfGgufFile,
  HfModelSummary,
  InstallCustomGgufRequest,
  LlamaDeviceState,
  LlamaModelsState,
  LlamaServerEvent,
  LlamaServerState,
} from "./llama";
import type { LastWords, RecoveryResult, SnapshotFileSummary, SnapshotSummary } from "./recovery";
import type { FoundText, SaveOrigin } from "./saves";
import type { AppSettings, CredentialRef } from "./settings";
import type {
  AttachmentKind,
  CopyAttachmentRequest,
  FileOrder,
  FileReadResult,
  GrowingFileRef,
  KeepGrowingFileRequest,
  LeftRecording,
  PersistedWorkspace,
  PickedAttachment,
  RecentStudy,
  SaveBytesRequest,
  StarterStudyResult,
  StudyAttachment,
  StudyTreeNode,
  TopicReconcileResult,
  TopicRenameResult,
  WriteAttachmentRequest,
  WriteGrowingFileRequest,
} from "./study";
import type {
  ConflictChoice,
  ConflictGroup,
  PullResult,
  RemoteStudyItem,
  SyncAuthState,
  SyncEnableOptions,
  SyncEnableResult,
  SyncEvent,
  SyncSignInRequest,
  SyncSignInResult,
  SyncStatus,
  SyncStudyConfig,
  UploadResult,
} from "./sync";
import type {
  EngineStatus,
  LocalModelsState,
  ModelDownloadEvent,
  TranscriptionJobEvent,
  TranscriptionRequest,
  TranscriptionResult,
} from "./transcription";

/**
 * Everything that the window can ask of the back end and hear from it. `api`, the checks of the
 * arguments and the types of the handlers all follow from this one table.
 *
 * A request's type words belong to its leading arguments; arguments without one reach the handler
 * as they came, and the handler tests them itself.
 */
export const BRIDGE_CONTRACT = {
  study: {
    pickFolder: request("study:pick-folder").as<(isForNewStudy?: boolean) => string | null>(),
    createStarterStudy: request("study:create-starter-study").as<() => StarterStudyResult>(),
    listFiles: request("study:list-files", "non-empty-string").as<
      (rootPath: string) => StudyTreeNode
    >(),
    listCanvases: request("study:list-canvases", "non-empty-string").as<
      (rootPath: string) => StudyTreeNode[]
    >(),
    saveBytesDialog: request("study:save-bytes-dialog", "object").as<
      (req: SaveBytesRequest) => string | null
    >(),
    /** Which of these paths are files of an open study. */
    findFiles: request("study:find-files", "array").as<(paths: string[]) => string[]>(),
    /** The files that notes mean by these paths: each path's own, else the only one of its name. */
    locateFiles: request("study:locate-files", "array").as<
      (paths: string[]) => (string | null)[]
    >(),
    readFile: request("study:read-file", "non-empty-string").as<(absolutePath: string) => string>(),
    lookAtFile: request("study:look-at-file", "non-empty-string").as<
      (absolutePath: string) => FoundText
    >(),
    readFiles: request("study:read-files", "array").as<(paths: string[]) => FileReadResult[]>(),
    writeFile: request("study:write-file", "non-empty-string", "string").as<
      (absolutePath: string, content: string, origin?: SaveOrigin) => FoundText | undefined
    >(),
    readCanvas: request("study:read-canvas", "non-empty-string").as<
      (absolutePath: string) => FoundCanvas | null
    >(),
    /** `origin` is the digest of what the canvas was made from; `null` makes the file anew. */
    writeCanvas: request("study:write-canvas", "non-empty-string", "array").as<
      (absolutePath: string, pieces: Uint8Array[], origin: string | null) => CanvasAnswer
    >(),
    writeLastWords: request("study:write-last-words", "non-empty-string", "string", "array").as<
      (absolutePath: string, content: string, texts: SaveOrigin["texts"]) => LastWords | null
    >(),
    listLastWords: request("study:list-last-words").as<() => LastWords[]>(),
    forgetLastWords: request("study:forget-last-words", "object").as<(words: LastWords) => void>(),
    createNote: request("study:create-note", "non-empty-string").as<
      (parentDir: string, text?: string) => string
    >(),
    createNoteAtPath: request("study:create-note-at-path", "non-empty-string").as<
      (absolutePath: string, text?: string) => string
    >(),
    createNoteSeeded: request(
      "study:create-note-seeded",
      "non-empty-string",
      "non-empty-string",
      "string",
    ).as<(parentDir: string, baseName: string, body: string) => string>(),
    createFolder: request("study:create-folder", "non-empty-string").as<
      (parentDir: string) => string
    >(),
    createTopic: request("study:create-topic", "non-empty-string").as<
      (studyRoot: string, name?: string) => string
    >(),
    renameTopic: request("study:rename-topic", "non-empty-string", "non-empty-string").as<
      (topicPath: string, newName: string) => TopicRenameResult
    >(),
    reconcileTopics: request("study:reconcile-topics", "non-empty-string").as<
      (studyRoot: string) => TopicReconcileResult
    >(),
    renameFile: request("study:rename-file", "non-empty-string", "string").as<
      (oldPath: string, newBasename: string) => string
    >(),
    deleteFile: request("study:delete-file", "non-empty-string").as<
      (absolutePath: string) => void
    >(),
    duplicateFile: request("study:duplicate-file", "non-empty-string").as<
      (absolutePath: string) => string
    >(),
    revealInFolder: request("study:reveal-in-folder", "non-empty-string").as<
      (absolutePath: string) => void
    >(),
    openInDefaultApp: request("study:open-in-default-app", "non-empty-string").as<
      (absolutePath: string) => void
    >(),
    readWorkspace: request("study:read-workspace", "non-empty-string").as<
      (studyRoot: string) => PersistedWorkspace | null
    >(),
    writeWorkspace: request("study:write-workspace", "non-empty-string", "object").as<
      (studyRoot: string, workspace: PersistedWorkspace) => void
    >(),
    readFileOrder: request("study:read-file-order", "non-empty-string").as<
      (studyRoot: string) => FileOrder | null
    >(),
    writeFileOrder: request("study:write-file-order", "non-empty-string", "object").as<
      (studyRoot: string, order: FileOrder) => void
    >(),
    writeAttachment: request("study:write-attachment", "object").as<
      (req: WriteAttachmentRequest) => { relPath: string }
    >(),
    copyAttachmentFromPath: request("study:copy-attachment-from-path", "object").as<
      (req: CopyAttachmentRequest) => { relPath: string }
    >(),
    writeGrowingFile: request("study:write-growing-file", "object").as<
      (req: WriteGrowingFileRequest) => void
    >(),
    keepGrowingFile: request("study:keep-growing-file", "object").as<
      (req: KeepGrowingFileRequest) => { relPath: string }
    >(),
    discardGrowingFile: request("study:discard-growing-file", "object").as<
      (ref: GrowingFileRef) => void
    >(),
    listLeftRecordings: request("study:list-left-recordings", "non-empty-string").as<
      (studyRoot: string) => LeftRecording[]
    >(),
    pickAttachmentFiles: request("study:pick-attachment-files", "non-empty-string").as<
      (kind: AttachmentKind | "any") => PickedAttachment[]
    >(),
    listAttachments: request("study:list-attachments", "non-empty-string", "non-empty-string").as<
      (studyRoot: string, kind: AttachmentKind | "any") => StudyAttachment[]
    >(),
    allowAttachmentRoot: request("study:allow-attachment-root", "non-empty-string").as<
      (rootPath: string) => void
    >(),
    watch: request("study:watch-start", "non-empty-string").as<(studyRoot: string) => void>(),
    unwatch: request("study:watch-stop").as<() => void>(),
    onTreeChanged: event("study:tree-changed").of<[studyRoot: string]>(),
    onFileContentChanged: event("study:file-content-changed").of<[absolutePath: string]>(),
    /** A note or folder has another path, which no window has asked for. */
    onFileMoved: event("study:file-moved").of<[oldPath: string, newPath: string]>(),
    onNavigate: event("study:navigate").of<[target: NavigateTarget]>(),
    onApplySlashCommand: event("study:apply-slash-command").of<[id: string]>(),
    onOpenFiles: event("study:open-files").of<[files: OpenedFile[]]>(),
    onDeepLink: event("study:deep-link").of<[link: DeepLinkRequest]>(),
  },
  // A whole index would stop the window while it arrives. What crosses is `linkIndexTransfer`, from
  // which the page's end of the bridge serves these two.
  linkIndex: {
    getSnapshot: request("link-index:get-snapshot").as<() => LinkIndexSnapshot | null>(),
    onUpdated: event("link-index:updated").of<[snapshot: LinkIndexSnapshot | null]>(),
  },
  linkIndexTransfer: {
    /** `null` while there is no index. */
    getPortion:
      request("link-index:get-portion").as<() => LinkIndexPortion | "all is known" | null>(),
    onChanged: event("link-index:changed").of<[]>(),
  },
  graph: {
    onFocus: event("graph:focus").of<[request: GraphFocusRequest]>(),
    onApplyControls:
      event("graph:apply-controls").of<[request: { patch: GraphControlsPatch; nonce: number }]>(),
    onFit: event("graph:fit").of<[request: { nonce: number }]>(),
    pushViewState: message("graph:view-state-pushed").of<[snapshot: GraphViewState]>(),
  },
  bible: {
    listBooks: request("bible:list-books").as<() => BibleBook[]>(),
    listTranslations: request("bible:list-translations").as<() => TranslationInfo[]>(),
    getChapter:
      request("bible:get-chapter").as<
        (book: string, chapter: number, translation?: string) => BibleVerse[]
      >(),
    getVerse:
      request("bible:get-verse").as<
        (book: string, chapter: number, verse: number, translation?: string) => BibleVerse | null
      >(),
    getVerseRange:
      request("bible:get-verse-range").as<(ref: VerseRef, translation?: string) => BibleVerse[]>(),
    /** Those of one book when it is named: the whole Bible stops the window while it arrives. */
    getAllVerses:
      request("bible:get-all-verses").as<(translation?: string, book?: string) => PlainVerse[]>(),
  },
  settings: {
    read: request("settings:read").as<() => AppSettings>(),
    write: request("settings:write").as<(value: AppSettings) => void>(),
  },
  recents: {
    read: request("recents:read").as<() => RecentStudy[]>(),
    write: request("recents:write").as<(value: RecentStudy[]) => void>(),
  },
  sync: {
    signIn: request("sync:sign-in").as<(req: SyncSignInRequest) => SyncSignInResult>(),
    signOut: request("sync:sign-out").as<() => void>(),
    getAuthState: request("sync:get-auth-state").as<() => SyncAuthState>(),
    getStudyConfig:
      request("sync:get-study-config").as<(studyRoot: string) => SyncStudyConfig | null>(),
    enableSync:
      request("sync:enable-sync").as<
        (studyRoot: string, opts?: SyncEnableOptions) => SyncEnableResult
      >(),
    disableSync: request("sync:disable-sync").as<(studyRoot: string) => void>(),
    initialUpload: request("sync:initial-upload").as<(studyRoot: string) => UploadResult>(),
    listRemoteStudies: request("sync:list-remote-studies").as<() => RemoteStudyItem[]>(),
    pullRemoteStudy:
      request("sync:pull-remote-study").as<(studyId: string, destDir: string) => PullResult>(),
    getStatus: request("sync:get-status").as<(studyRoot: string) => SyncStatus>(),
    listConflicts: request("sync:list-conflicts").as<(studyRoot: string) => ConflictGroup[]>(),
    resolveConflict:
      request("sync:resolve-conflict").as<
        (
          studyRoot: string,
          originalPath: string,
          conflictPath: string,
          choice: ConflictChoice,
        ) => void
      >(),
    onStatus: event("sync:status").of<[studyRoot: string, status: SyncStatus]>(),
    onEvent: event("sync:event").of<[event: SyncEvent]>(),
  },
  recovery: {
    listForFile: request("recovery:list-for-file", "string", "string").as<
      (vaultRoot: string, relativePath: string) => SnapshotSummary[]
    >(),
    getSnapshot: request("recovery:get-snapshot", "string", "string", "string").as<
      (vaultRoot: string, relativePath: string, ts: string) => string | null
    >(),
    restore:
      request("recovery:restore").as<
        (vaultRoot: string, relativePath: string, ts: string) => RecoveryResult
      >(),
    saveAsNew:
      request("recovery:save-as-new").as<
        (vaultRoot: string, relativePath: string, ts: string, newName: string) => RecoveryResult
      >(),
    listFilesWithSnapshots: request("recovery:list-files-with-snapshots", "string").as<
      (vaultRoot: string) => SnapshotFileSummary[]
    >(),
  },
  library: {
    fetchCatalog: request("library:fetch-catalog").as<() => PackCatalog>(),
    listInstalled: request("library:list-installed").as<() => InstalledPack[]>(),
    install:
      request("library:install").as<(pack: PackManifest, studyRoot?: string) => InstalledPack>(),
    uninstall: request("library:uninstall").as<(packId: string, studyRoot?: string) => void>(),
    migrateFolders: request("library:migrate-folders").as<(studyRoot: string) => MigrationResult>(),
    onProgress: event("library:progress").of<[event: PackProgressEvent]>(),
  },
  lexicon: {
    lookup: request("lexicon:lookup").as<(id: string) => LexiconEntry | null>(),
    lookupMany:
      request("lexicon:lookup-many").as<(ids: string[]) => Record<string, LexiconEntry>>(),
    listInstalled: request("lexicon:list-installed").as<() => LexiconInfo[]>(),
  },
  menu: {
    onCommand: event("menu:command").of<[id: string]>(),
    /**
     * Takes what lists the commands that would do something: the menu bar shows all others disabled.
     * The page's end of the bridge asks it each time that the menu bar is to show.
     */
    setCommands: message("menu:set-commands").of<[list: () => MenuCommands]>(),
    showBar: request("menu:show-bar", "array", "object").as<(...commands: MenuCommands) => void>(),
  },
  clipboard: {
    writeText: request("clipboard:write-text", "string").as<(text: string) => void>(),
  },
  app: {
    getInfo: request("app:get-info").as<() => AppInfo>(),
  },
  updater: {
    onEvent: event("updater:event").of<[event: UpdaterEvent]>(),
    restartToUpdate: request("updater:restart").as<() => void>(),
    getChangelog: request("app:get-changelog").as<() => string>(),
    getLastSeenVersion: request("app:get-last-seen-version").as<() => string | null>(),
    setLastSeenVersion: request("app:set-last-seen-version", "non-empty-string").as<
      (version: string) => void
    >(),
  },
  whisper: {
    getEngineStatus: request("whisper:get-engine-status").as<() => EngineStatus>(),
    getModelsState: request("whisper:get-models-state").as<() => LocalModelsState>(),
    downloadModel: request("whisper:download-model").as<(id: string) => void>(),
    cancelDownload: request("whisper:cancel-download").as<(id: string) => void>(),
    deleteModel: request("whisper:delete-model").as<(id: string) => void>(),
    setActiveModel: request("whisper:set-active-model").as<(id: string) => void>(),
    transcribe:
      request("whisper:transcribe").as<(opts: TranscriptionRequest) => TranscriptionResult>(),
    cancelTranscription: request("whisper:cancel-transcription").as<(jobId: string) => void>(),
    onModelEvent: event("whisper:model-event").of<[event: ModelDownloadEvent]>(),
    onJobEvent: event("whisper:job-event").of<[event: TranscriptionJobEvent]>(),
  },
  llama: {
    getEngineStatus: request("llama:get-engine-status").as<() => EngineStatus>(),
    getModelsState: request("llama:get-models-state").as<() => LlamaModelsState>(),
    downloadModel: request("llama:download-model").as<(id: string) => void>(),
    cancelDownload: request("llama:cancel-download").as<(id: string) => void>(),
    deleteModel: request("llama:delete-model").as<(id: string) => void>(),
    setActiveModel: request("llama:set-active-model").as<(id: string) => void>(),
    ensureServerRunning:
      request("llama:ensure-server").as<
        (modelId?: string) => { baseUrl: string; modelId: string }
      >(),
    stopServer: request("llama:stop-server").as<() => void>(),
    getServerState: request("llama:get-server-state").as<() => LlamaServerState>(),
    getDeviceState: request("llama:get-device-state").as<() => LlamaDeviceState>(),
    searchHuggingFace: request("llama:search-hf").as<(query: string) => HfModelSummary[]>(),
    listHuggingFaceGgufFiles: request("llama:list-hf-gguf").as<(repoId: string) => HfGgufFile[]>(),
    installCustomGguf: request("llama:install-custom-gguf").as<
      (req: InstallCustomGgufRequest) => { id: string }
    >(),
    onModelEvent: event("llama:model-event").of<[event: ModelDownloadEvent]>(),
    onServerEvent: event("llama:server-event").of<[event: LlamaServerEvent]>(),
  },
  ai: {
    chat: request("ai:chat").as<(req: ChatRequest) => void>(),
    cancelChat: request("ai:cancel-chat").as<(conversationId: string) => void>(),
    approveTool:
      request("ai:approve-tool").as<
        (conversationId: string, callId: string, decision: ToolApprovalDecision) => void
      >(),
    onEvent: event("ai:event").of<[event: AiChatEvent]>(),
  },
  aiKeys: {
    list: request("ai-keys:list").as<(provider: string) => CredentialRef[]>(),
    add: request("ai-keys:add").as<
      (provider: string, label: string, secret: string) => CredentialRef
    >(),
    remove: request("ai-keys:remove").as<(provider: string, id: string) => void>(),
    test: request("ai-keys:test").as<(provider: string, id: string) => CredentialTestResult>(),
    keychainAvailable: request("ai-keys:keychain-available").as<() => boolean>(),
    listModels:
      request("ai-keys:list-models").as<(provider: string, id: string) => ProviderModelInfo[]>(),
  },
} as const;

export type BridgeContract = typeof BRIDGE_CONTRACT;

/** A method for each row. */
export type BridgeMethods = {
  [Family in keyof BridgeContract]: {
    [Method in keyof BridgeContract[Family]]: BridgeMethod<BridgeContract[Family][Method]>;
  };
};

/** The one object through which the window reaches the back end. */
export type Api = Omit<BridgeMethods, "linkIndexTransfer">;

type Rows = {
  [Family in keyof BridgeContract]: BridgeContract[Family][keyof BridgeContract[Family]];
}[keyof BridgeContract];

export type RequestName = Extract<Rows, { kind: "request" }>["name"];
export type EventName = Extract<Rows, { kind: "event" }>["name"];
export type MessageName = Extract<Rows, { kind: "message" }>["name"];

/** Arguments and answer of the request with that name. */
export type RequestCall<Name extends RequestName> = NonNullable<
  Extract<Rows, { kind: "request"; name: Name }>["call"]
>;

/** What the event or message with that name carries. */
export type Payload<Name extends EventName | MessageName> = NonNullable<
  Extract<Rows, { kind: "event" | "message"; name: Name }>["payload"]
>;
