import { errorText } from "./error-text";

/** A short message in the corner of the window, which reports how something went. */
export interface Toast {
  id: string;
  kind: "info" | "success" | "warning" | "error";
  message: string;
  /** The action's button shows when both its label and what it runs are given. */
  actionLabel?: string;
  onAction?: () => void;
  /** After so long it leaves by itself; 0 keeps it until it is dismissed. */
  timeoutMs?: number;
}

type ToastListener = (toasts: Toast[]) => void;

const DEFAULT_TIMEOUT_MS = 4000;
const LONG_MS = 1000;

// One list for the whole window, oldest first. It lives outside every view, so that a toast waits
// while none is there to show it.
let toasts: Toast[] = [];
const listeners = new Set<ToastListener>();
const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** Shows a message and returns its id. */
export function pushToast(toast: Omit<Toast, "id">): string {
  const id = createId();
  toasts = [...toasts, { ...toast, id }];
  notify();

  const timeoutMs = toast.timeoutMs ?? DEFAULT_TIMEOUT_MS;
  if (timeoutMs > 0)
    timers.set(
      id,
      setTimeout(() => dismissToast(id), timeoutMs),
    );
  return id;
}

export function dismissToast(id: string): void {
  clearTimeout(timers.get(id));
  timers.delete(id);
  if (!toasts.some((toast) => toast.id === id)) return;
  toasts = toasts.filter((toast) => toast.id !== id);
  notify();
}

/** Calls the listener with the shown toasts, at once and after every change. Returns the way to end it. */
export function subscribeToasts(listener: ToastListener): () => void {
  listeners.add(listener);
  listener([...toasts]);
  return () => {
    listeners.delete(listener);
  };
}

/** Runs an operation and returns its result. If it fails, a toast says why and the result is `null`. */
export async function tryWithToast<T>(
  operation: () => Promise<T>,
  { context }: { context?: string } = {},
): Promise<T | null> {
  try {
    return await operation();
  } catch (error) {
    if (context) console.error(`[${context}]`, error);
    pushToast({ kind: "error", message: errorText(error) });
    return null;
  }
}

/** Runs an operation, and tells what is going on once it has taken a second: others may be waiting for it. */
export async function tellWhile<T>(message: string, operation: () => Promise<T>): Promise<T> {
  let id = "";
  const timer = setTimeout(() => {
    id = pushToast({ kind: "info", message, timeoutMs: 0 });
  }, LONG_MS);
  try {
    return await operation();
  } finally {
    clearTimeout(timer);
    dismissToast(id);
  }
}

function notify(): void {
  for (const listener of listeners) listener([...toasts]);
}

function createId(): string {
  return crypto.randomUUID?.() ?? makeUpId(); // a page has UUIDs only in a secure context
}

function makeUpId(): string {
  const random = Math.random().toString(36).slice(2, 10);
  return `toast-${Date.now().toString(36)}-${random}`;
}
