import type { PackProgressEvent } from "../../shared/library";

/** How an install goes on, or why it has failed. */
export type PackInstallState =
  | { status: "installing"; progress: number; phase: PackProgressEvent["phase"] }
  | { status: "error"; error: string };

/** By pack id. A pack without one is installed, or isn't. */
export type PackInstallStates = ReadonlyMap<string, PackInstallState>;

export function followProgress(
  states: PackInstallStates,
  event: PackProgressEvent,
): PackInstallStates {
  const { packId, progress, phase } = event;
  const next = new Map(states);
  if (phase === "done") next.delete(packId);
  else if (phase === "error") next.set(packId, { status: "error", error: event.message });
  else next.set(packId, { status: "installing", progress, phase });
  return next;
}

/**
 * For a dialog that has heard nothing for a while: what was installing then may have ended. What still
 * is will tell of itself.
 */
export function forgetInstalling(states: PackInstallStates): PackInstallStates {
  return new Map(Array.from(states).filter(([, { status }]) => status !== "installing"));
}
