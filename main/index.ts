import { join } from "node:path";
import { registerAiHandlers } from "./ai/handlers";
import { registerAiKeysHandlers } from "./ai/keys";
import { registerProviders } from "./ai/providers/all";
import { registerAttachmentProtocol } from "./assets/handlers";
import { registerBibleHandlers } from "./bible/handlers";
import { registerAppInfoHandlers } from "./frame/app-info";
import { registerClipboardHandlers } from "./frame/clipboard";
import { allHandlersReady } from "./frame/ipc";
import { optionsOf } from "./frame/options.mjs";
import { sendTelemetryPing } from "./frame/telemetry";
import { setupAutoUpdater } from "./frame/updater";
import { registerGraphViewHandlers } from "./graph/handlers";
import { registerQuillmarshProtocol } from "./host/registration/registration";
import type { LaunchOptions } from "./launch-options";
import { registerLexiconHandlers } from "./lexicon/handlers";
import { registerLibraryHandlers } from "./library/handlers";
import { registerLinkIndexHandlers } from "./links/handlers";
import { registerLlamaHandlers } from "./llama/handlers";
import { registerMenuHandlers } from "./menu/app-menu";
import { openInputs, takeInputsFromSystem } from "./opened-inputs/opened-inputs";
import { registerRecentsHandlers } from "./recents/handlers";
import { registerRecoveryHandlers } from "./recovery/handlers";
import { registerSettingsHandlers } from "./settings/handlers";
import { registerStudyHandlers } from "./study/handlers";
import { registerSyncHandlers } from "./sync/handlers";
import { registerTranscriptionHandlers } from "./transcription/handlers";

/** Brings up the services in their order. The window is opening meanwhile, and its page waits. */
export function startBackEnd(): void {
  registerStudyHandlers();
  registerLinkIndexHandlers();
  registerGraphViewHandlers();
  registerBibleHandlers();
  registerSettingsHandlers();
  registerRecentsHandlers();
  registerSyncHandlers();
  registerRecoveryHandlers();
  registerLibraryHandlers();
  registerLexiconHandlers();
  registerClipboardHandlers();
  registerAppInfoHandlers();
  registerTranscriptionHandlers();
  registerLlamaHandlers();
  registerProviders();
  registerAiHandlers();
  registerAiKeysHandlers();
  registerAttachmentProtocol();
  registerMenuHandlers();
  allHandlersReady();
}

/** What follows once the window stands, or it is clear that there is none. Nobody waits for it. */
export function startBesideWindow(options: LaunchOptions): void {
  void openInputs(options);
  takeInputsFromSystem();
  // A run with a folder of its own is a test, or a trial: the desktop keeps the person's program.
  if (!optionsOf(options.args).some((arg) => arg.startsWith("--user-data-dir"))) {
    const command = { program: process.execPath, script: options.startScript };
    void registerQuillmarshProtocol(command, join(options.resourcesFolder, "icon.png"));
  }
  setupAutoUpdater(null);
  void sendTelemetryPing();
}
