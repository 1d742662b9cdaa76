import { abortFailure } from "../turn";
import { FailedResponse } from "./requests";

interface RetryOptions {
  signal: AbortSignal;
  maxAttempts?: number;
  /** Doubles with each attempt. */
  baseDelayMs?: number;
}

/** Runs an operation again while what fails it may pass, at most three times in all. */
export async function withRetry<Result>(
  operation: () => Promise<Result>,
  { signal, maxAttempts = 3, baseDelayMs = 250 }: RetryOptions,
): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    if (signal.aborted) throw abortFailure();
    try {
      return await operation();
    } catch (failure) {
      if (signal.aborted) throw abortFailure();
      if (classifyError(failure) !== "transient" || attempt >= maxAttempts) throw failure;
    }
    await delayWithAbort(baseDelayMs * 2 ** (attempt - 1), signal);
  }
}

const NETWORK_FAILURE_RE =
  /econnrefused|econnreset|etimedout|socket hang up|eai_again|fetch failed/i;
const LOADING_RE = /still loading|loading model|not been loaded/i;

/** Whether trying again may help. A remote provider's refusal counts as its last word. */
export function classifyError(failure: unknown): "aborted" | "transient" | "permanent" {
  if ((failure as Error | null)?.name === "AbortError") return "aborted";
  if (!(failure instanceof Error)) return "permanent";
  if (NETWORK_FAILURE_RE.test(failure.message)) return "transient";
  if (failure instanceof FailedResponse && failure.isLocal) {
    const { status } = failure;
    return status >= 500 || status === 408 || status === 429 ? "transient" : "permanent";
  }
  return LOADING_RE.test(failure.message) ? "transient" : "permanent";
}

function delayWithAbort(delayMs: number, signal: AbortSignal): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const delay = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, delayMs);
  });
  return untilAborted(delay, signal).finally(() => clearTimeout(timer));
}

/** Waits for something that can't be stopped, and no longer than the person does. */
export async function untilAborted<Result>(
  result: Promise<Result>,
  signal: AbortSignal,
): Promise<Result> {
  let stop = () => {};
  const aborted = new Promise<never>((_resolve, reject) => {
    stop = () => reject(abortFailure());
    if (signal.aborted) stop();
    else signal.addEventListener("abort", stop, { once: true });
  });
  try {
    return await Promise.race([aborted, result]);
  } finally {
    signal.removeEventListener("abort", stop);
  }
}
