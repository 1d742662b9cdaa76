import type { SyncEvent, SyncStatus } from "../../shared/sync";

type StatusListener = (studyRoot: string, status: SyncStatus) => void;
type EventListener = (event: SyncEvent) => void;

const statusListeners = new Set<StatusListener>();
const eventListeners = new Set<EventListener>();

/** Hears of every change in the status of any study. Returns the way to end it. */
export function subscribeStatus(listener: StatusListener): () => void {
  statusListeners.add(listener);
  return () => void statusListeners.delete(listener);
}

/** Hears of what happens to the notes of any study. Returns the way to end it. */
export function subscribeEvent(listener: EventListener): () => void {
  eventListeners.add(listener);
  return () => void eventListeners.delete(listener);
}

export function emitStatus(studyRoot: string, status: SyncStatus): void {
  for (const listener of statusListeners) {
    try {
      listener(studyRoot, status);
    } catch (error) {
      console.error("[sync] status listener threw", error);
    }
  }
}

export function emitEvent(event: SyncEvent): void {
  for (const listener of eventListeners) {
    try {
      listener(event);
    } catch (error) {
      console.error("[sync] event listener threw", error);
    }
  }
}
