import { randomUUID } from "node:crypto";

/** One report on a long operation, such as the download of a model. */
export interface OperationEvent {
  /** Such as "library.install". */
  operation: string;
  /** Tells this run from others of the same operation. */
  id: string;
  phase: "start" | "success" | "failure";
  retryCount: number;
  /** Since the start. */
  elapsedMs: number;
  /** Whether trying again may help; false once the operation has succeeded. */
  retryable: boolean;
  /** What went wrong; only for "failure". */
  error?: string;
}

/** Everyone who wants to hear of long operations. */
export const observers = new Set<(event: OperationEvent) => void>();

/** Runs a long operation and tells the observers of its start and its end. */
export async function runObservedOperation<Result>(
  operation: string,
  fn: () => Promise<Result>,
  options: { id?: string; retryCount?: number; retryable?: boolean } = {},
): Promise<Result> {
  const { id = randomUUID(), retryCount = 0, retryable = false } = options;
  const startedAt = Date.now();
  emitOperation({ operation, id, phase: "start", retryCount, elapsedMs: 0, retryable });
  try {
    const result = await fn();
    const elapsedMs = Date.now() - startedAt;
    emitOperation({ operation, id, phase: "success", retryCount, elapsedMs, retryable: false });
    return result;
  } catch (failure) {
    const elapsedMs = Date.now() - startedAt;
    const error = failure instanceof Error ? failure.message : String(failure);
    emitOperation({ operation, id, phase: "failure", retryCount, elapsedMs, retryable, error });
    throw failure;
  }
}

function emitOperation(event: OperationEvent): void {
  for (const observer of observers) {
    try {
      observer(event);
    } catch (error) {
      console.error("[resilience] operation observer failed", error);
    }
  }
}
