import type { FileDialogRequest } from "./file-dialogs/records";
import type { MenuBarRequest } from "./menu-bar";

/** What the host can draw over the page. */
export type Drawing = FileDialogRequest | MenuBarRequest;

/**
 * Draws over the page until the person has chosen, and hands back the choice: `null` when they
 * cancel, or when the page goes away under it. The drawing may ask the host meanwhile; `questions`
 * holds a function for each thing that it can ask.
 */
export type Draw = (drawing: Drawing, questions: object) => Promise<unknown>;

/** A question on its way from the drawing to the host. */
export interface AskedQuestion {
  id: number;
  name: string;
  args: unknown[];
}

export type HostAnswer = { id: number; value: unknown } | { id: number; error: string };

export async function answerQuestion(
  questions: object,
  { id, name, args }: AskedQuestion,
): Promise<HostAnswer> {
  try {
    const answer = (questions as Record<string, (...args: unknown[]) => unknown>)[name];
    return { id, value: await answer?.(...args) };
  } catch (error) {
    return { id, error: (error as Error).message };
  }
}
