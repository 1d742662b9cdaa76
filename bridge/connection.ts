import { framesOf, Wire, type WireMessage } from "../shared/wire";
import type { Transport } from "./api";

const FIRST_RETRY_MS = 100;
const LONGEST_RETRY_MS = 2000;
const EARLIER_REQUESTS_MS = 1000;
/** Messages of this length leave the page at once. */
const SHORT_MESSAGE = 4000;

interface ConnectionOptions {
  /** What a person can do about a lost connection. */
  adviseOnLoss(): string;
  /** Begins to connect to the back end. */
  openSocket(): Promise<WebSocket>;
  /** The back end may have been started anew, and know nothing of what the page has asked for. */
  onReturn?(): void;
  /** The window is about to close: whoever holds something back sends it now. */
  sayLastWords(): void;
  /** Hands messages over while the page waits. Returns whether they have arrived. */
  postLastWords(frames: (string | Uint8Array)[]): boolean;
}

interface WaitingRequest {
  message: WireMessage;
  /** Whether a leaving page knows that the back end has it. */
  hasArrived: boolean;
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

interface Subscription {
  handler: (...payload: unknown[]) => unknown;
}

/** The page's end of the bridge: one socket, opened anew whenever it has ended. */
export class Connection implements Transport {
  #options: ConnectionOptions;
  #wire = new Wire((message) => this.#take(message));
  #socket: WebSocket | null = null;
  /** Whether there is a socket, or is about to be. */
  #isConnecting = false;
  #hasEverConnected = false;
  #isLeaving = false;
  #retryMs = FIRST_RETRY_MS;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #lastId = 0;
  #waiting = new Map<number, WaitingRequest>();
  #onRequestEnded = () => {};
  #subscriptions = new Map<string, Set<Subscription>>();
  #onSubscribed: (() => void)[] = [];
  /** By its id, what the back end must know to have been dealt with. */
  #deliveries = new Map<number, Promise<void>>();

  constructor(options: ConnectionOptions) {
    this.#options = options;
  }

  /** Connects now and whenever the connection has ended. Requests made before wait for it. */
  connect(): void {
    if (this.#isConnecting) return;
    this.#isConnecting = true;
    clearTimeout(this.#retryTimer);
    this.#options.openSocket().then(
      (socket) => this.#use(socket),
      () => this.#connectLater(),
    );
  }

  /** Without a connection nobody answers what is asked, which then fails. */
  #connectLater(): void {
    // Before the first connection the back end may only be starting.
    if (this.#hasEverConnected) this.#failWaitingRequests();
    this.#isConnecting = false;
    this.#retryTimer = setTimeout(() => this.connect(), this.#retryMs);
    this.#retryMs = Math.min(2 * this.#retryMs, LONGEST_RETRY_MS);
  }

  #use(socket: WebSocket): void {
    socket.binaryType = "arraybuffer";
    socket.onopen = () => {
      const isBack = this.#hasEverConnected;
      this.#hasEverConnected = true;
      this.#retryMs = FIRST_RETRY_MS;
      this.#wire.open((frame) => socket.send(frame as string | Uint8Array<ArrayBuffer>));
      if (isBack) this.#options.onReturn?.();
    };
    socket.onmessage = ({ data }) => {
      try {
        this.#wire.receive(typeof data === "string" ? data : new Uint8Array(data));
      } catch (error) {
        console.error("[bridge] the back end sent what can't be read", error);
        socket.close();
      }
    };
    socket.onclose = () => {
      this.#socket = null;
      this.#connectLater();
    };
    this.#socket = socket;
  }

  request(name: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      const message: WireMessage = { kind: "request", id, name, args };
      const hasArrived = this.#isLeaving && this.#handOver(framesOf(message));
      if (!hasArrived) this.#wire.send(message);
      this.#waiting.set(id, { message, hasArrived, resolve, reject });
    });
  }

  send(name: string, payload: unknown[]): void {
    this.#wire.send({ kind: "message", name, payload });
  }

  subscribe(name: string, handler: (...payload: unknown[]) => unknown): () => void {
    // A record of its own, as the same handler may be subscribed twice.
    const subscription = { handler };
    const subscriptions = this.#subscriptions.get(name) ?? new Set();
    this.#subscriptions.set(name, subscriptions.add(subscription));
    for (const tell of this.#onSubscribed.splice(0)) tell();
    return () => {
      subscriptions.delete(subscription);
    };
  }

  /**
   * A leaving page can't rely on the socket. Whatever it asks from now on goes another way, and so
   * do, a second time, large requests that aren't answered yet; the back end takes each request once.
   */
  setLeaving(isLeaving: boolean): void {
    if (isLeaving && !this.#isLeaving) {
      const unanswered = Array.from(this.#waiting.values())
        .filter(({ hasArrived }) => !hasArrived)
        .map((request) => ({ request, frames: framesOf(request.message) }))
        .filter(({ frames }) => mayBeUnderWay(frames));
      const hasArrived = this.#handOver(unanswered.flatMap(({ frames }) => frames));
      for (const { request } of unanswered) request.hasArrived = hasArrived;
    }
    this.#isLeaving = isLeaving;
  }

  #handOver(frames: (string | Uint8Array)[]): boolean {
    if (frames.length === 0 || this.#socket?.readyState !== WebSocket.OPEN) return false;
    return this.#options.postLastWords(frames);
  }

  #take(message: WireMessage): void {
    switch (message.kind) {
      case "answer":
        this.#endRequest(message.id)?.resolve(message.value);
        break;
      case "failure":
        this.#endRequest(message.id)?.reject(new Error(message.message));
        break;
      case "event":
        this.#publish(message.name, message.payload);
        break;
      case "delivery":
        void this.#takeDelivery(message.id, message.name, message.payload);
        break;
      case "draw":
        void this.#draw(message.drawing);
        break;
      case "host-answer":
        void loadOverlay().then(({ receiveAnswer }) => receiveAnswer(message.answer));
        break;
      case "finish":
        void this.#finish();
        break;
    }
  }

  async #draw(drawing: unknown): Promise<void> {
    let choice: unknown = null;
    try {
      const { draw } = await loadOverlay();
      choice = await draw(drawing, (question) => {
        this.#wire.send({ kind: "host-question", question });
      });
    } finally {
      this.#wire.send({ kind: "choice", choice });
    }
  }

  #endRequest(id: number): WaitingRequest | undefined {
    const request = this.#waiting.get(id);
    this.#waiting.delete(id);
    this.#onRequestEnded();
    return request;
  }

  /** On a new socket it may come a second time: then only the answer is repeated. */
  async #takeDelivery(id: number, name: string, payload: unknown[]): Promise<void> {
    const delivery = this.#deliveries.get(id) ?? this.#deliver(name, payload);
    this.#deliveries.set(id, delivery);
    await delivery;
    this.#wire.send({ kind: "delivered", id });
  }

  /** Resolves when a handler has dealt with it, once there is one. */
  async #deliver(name: string, payload: unknown[]): Promise<void> {
    while (!this.#subscriptions.get(name)?.size) {
      await new Promise<void>((resolve) => {
        this.#onSubscribed.push(resolve);
      });
    }
    await Promise.allSettled(this.#publish(name, payload));
  }

  /** Hands an event to all who have subscribed to it in this page, and returns what they return. */
  #publish(name: string, payload: unknown[]): unknown[] {
    const results: unknown[] = [];
    const subscriptions = this.#subscriptions.get(name);
    for (const subscription of Array.from(subscriptions ?? [])) {
      if (!subscriptions?.has(subscription)) continue; // ended by a handler before it
      try {
        results.push(subscription.handler(...payload));
      } catch (error) {
        console.error(`[bridge] a handler of "${name}" failed`, error);
      }
    }
    return results;
  }

  #failWaitingRequests(): void {
    this.#wire = new Wire((message) => this.#take(message));
    const reason = `The window has lost its connection to Quillmarsh. ${this.#options.adviseOnLoss()}`;
    for (const [id, { reject }] of this.#waiting) {
      this.#waiting.delete(id);
      reject(new Error(reason));
    }
    this.#onRequestEnded();
  }

  /** Sends the last words and answers once they, and whatever follows from them, have arrived. */
  async #finish(): Promise<void> {
    // A request under way may hold back the next of its chain, so it too gets a moment.
    const firstOfTheLast = this.#lastId + 1;
    let awaited = 0;
    setTimeout(() => {
      awaited = firstOfTheLast;
      this.#onRequestEnded();
    }, EARLIER_REQUESTS_MS);

    this.#options.sayLastWords();
    await nextTask();
    while (Array.from(this.#waiting.keys()).some((id) => id >= awaited)) {
      await new Promise<void>((resolve) => {
        this.#onRequestEnded = resolve;
      });
      await nextTask();
    }
    this.#wire.send({ kind: "finished" });
  }
}

/** Whether a part of an earlier request may still wait in the page, for which it is worth waiting. */
function mayBeUnderWay([text = "", ...slices]: (string | Uint8Array)[]): boolean {
  // A long recording would hold up the last words until it is too late for them.
  return slices.length === 1 || (slices.length === 0 && text.length > SHORT_MESSAGE);
}

interface Overlay {
  draw(drawing: unknown, ask: (question: unknown) => void): Promise<unknown>;
  receiveAnswer(answer: unknown): void;
}

/** What draws for the host. The program's own window has no need of it here. */
function loadOverlay(): Promise<Overlay> {
  const address = "/overlay.js";
  return import(/* @vite-ignore */ address);
}

/** Lets all that has been promised go on. Unlike a timer it is not slowed down in a hidden window. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
