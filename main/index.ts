import { registerClipboardHandlers } from "./frame/clipboard";
import { allHandlersReady } from "./frame/ipc";
import { registerSettingsHandlers } from "./settings/handlers";

/** Brings up the services in their order. The window is opening meanwhile, and its page waits. */
export function startBackEnd(): void {
  registerSettingsHandlers();
  registerClipboardHandlers();
  allHandlersReady();
}
