import type { Readable, Writable } from "node:stream";

/** The events that the host listens to, of the many that the browser sends. */
export type DevToolsEvent = { sessionId?: string } & (
  | { method: "Target.attachedToTarget"; params: { sessionId: string; targetInfo: TargetInfo } }
  | { method: "Target.detachedFromTarget"; params: { sessionId: string } }
  | { method: "Page.loadEventFired"; params: object }
  | { method: "Page.windowOpen"; params: { url: string } }
  | { method: "Fetch.requestPaused"; params: PausedRequest }
  | { method: "Network.loadingFailed"; params: { type: string; errorText: string } }
  | { method: "Runtime.bindingCalled"; params: BindingCall }
  | { method: "Runtime.consoleAPICalled"; params: ConsoleCall }
  | { method: "Inspector.targetCrashed"; params: object }
);

interface BindingCall {
  name: string;
  payload: string;
  executionContextId: number;
}

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  /** The page that has opened it, if one did. */
  openerId?: string;
}

export interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string };
}

export interface ConsoleCall {
  type: string;
  args: { value?: unknown; description?: string }[];
  stackTrace?: { callFrames: { url: string; lineNumber: number }[] };
}

/** Whether it is a page in a window, and not one of the browser's own tools. */
export function isPage({ type, url }: TargetInfo): boolean {
  return type === "page" && !url.startsWith("devtools:");
}

interface WaitingCommand {
  /** The page that was asked, if it was one. */
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

interface Answer {
  id: number;
  result: unknown;
  error?: { message: string };
}

/**
 * The browser's debugging interface, spoken over two pipes that only this process holds: no other
 * program can reach it. Commands are carried out in the order in which they were sent.
 */
export class DevTools {
  #commands: Writable;
  #lastId = 0;
  #waiting = new Map<number, WaitingCommand>();
  #listeners = new Set<(event: DevToolsEvent) => void>();
  #hasEnded = false;

  constructor(commands: Writable, events: Readable) {
    this.#commands = commands;
    commands.on("error", () => this.#end()); // the browser has gone
    events.on("error", () => this.#end());
    events.on("close", () => this.#end());
    let rest = "";
    events.setEncoding("utf8").on("data", (text: string) => {
      const [end = "", ...messages] = text.split("\0");
      rest += end;
      for (const next of messages) {
        this.#take(JSON.parse(rest));
        rest = next;
      }
    });
  }

  /** Sends a command to the browser, or to the page of a session, and hands back its result. */
  send<Result = unknown>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    return new Promise<Result>((resolve, reject) => {
      if (this.#hasEnded) return reject(new Error("The window has closed"));
      const id = ++this.#lastId;
      this.#waiting.set(id, { sessionId, resolve: resolve as (result: unknown) => void, reject });
      this.#commands.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** Sends a command whose result nobody needs, not even when the window closes meanwhile. */
  tell(method: string, params?: object, sessionId?: string): void {
    this.send(method, params, sessionId).catch(() => {});
  }

  /** Hears every event until the function that comes back is called. */
  listen(listener: (event: DevToolsEvent) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  #take(message: Answer | DevToolsEvent): void {
    if ("method" in message) {
      if (message.method === "Inspector.targetCrashed") this.#forgetCrashed(message.sessionId);
      for (const listener of this.#listeners) listener(message);
      return;
    }
    const command = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) command?.reject(new Error(message.error.message));
    else command?.resolve(message.result);
  }

  /** A page that has crashed never answers what it was asked before, even when it is loaded again. */
  #forgetCrashed(crashedId: string | undefined): void {
    for (const [id, { sessionId, reject }] of this.#waiting) {
      if (sessionId !== crashedId) continue;
      this.#waiting.delete(id);
      reject(new Error("The page has crashed"));
    }
  }

  #end(): void {
    this.#hasEnded = true;
    for (const { reject } of this.#waiting.values()) reject(new Error("The window has closed"));
    this.#waiting.clear();
  }
}
