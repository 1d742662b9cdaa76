import { AsyncLocalStorage } from "node:async_hooks";
import type { WebSocket } from "ws";
import type { EventName, Payload } from "../../shared/bridge-contract";
import { Wire, type WireMessage } from "../../shared/wire";
import { type AskedQuestion, answerQuestion, type Draw } from "../host/drawing";
import { answerRequest, takeMessage } from "./ipc";

/** How long a page may take to come back before it counts as closed: a reload is no close. */
const RELOAD_TIMEOUT_MS = 3000;
const LAST_WORDS_TIMEOUT_MS = 5000;

/** A page that is connected to the back end, as handlers get to know it. */
export interface ConnectedPage {
  /** Sends an event to this page alone; dropped when the page has gone. */
  send<Name extends EventName>(name: Name, ...payload: Payload<Name>): void;
}

/** Text or bytes, as they come over a socket. */
type Frame = string | Uint8Array;

interface Delivery {
  name: EventName;
  payload: unknown[];
  /** The page that has it now. */
  page: Page | null;
}

/** In the order in which they connected. */
const pages = new Set<Page>();
/** Those that went just now. While the back end is busy, their last words come after their end. */
const goingPages = new Set<Page>();
/** What they handed over beside their sockets, until it has been read and taken. */
const handovers = new Set<Promise<void>>();
/** The page whose request is being answered, for all that the answer calls. */
const askingPage = new AsyncLocalStorage<Page>();
/** What the main window has not dealt with yet, by its id and in the order in which it came. */
const deliveries = new Map<number, Delivery>();
let lastDeliveryId = 0;
const closeHooks: (() => void)[] = [];
const pageHooks = new Set<{ pageId: string; hook: () => void }>();
let haveCloseHooksRun = false;
let reloadTimer: NodeJS.Timeout | undefined;

/** Sends an event to every window. */
export function broadcast<Name extends EventName>(name: Name, ...payload: Payload<Name>): void {
  for (const page of pages) page.send(name, ...payload);
}

/** Sends an event to every window but the one whose request is being answered. */
export function broadcastToOthers<Name extends EventName>(
  name: Name,
  ...payload: Payload<Name>
): void {
  for (const page of pages) if (page !== askingPage.getStore()) page.send(name, ...payload);
}

/**
 * Sends the main window an event that must not get lost. It waits until someone there subscribes,
 * and comes again when the page goes before the promise that its handler returns has resolved.
 */
export function deliverToMainWindow<Name extends EventName>(
  name: Name,
  ...payload: Payload<Name>
): void {
  deliveries.set(++lastDeliveryId, { name, payload, page: null });
  sendDeliveries();
}

function sendDeliveries(): void {
  const [mainWindow] = pages;
  if (!mainWindow) return;
  for (const [id, delivery] of deliveries) {
    if (delivery.page !== mainWindow) mainWindow.deliver(id, delivery);
    delivery.page = mainWindow;
  }
}

/** For pages that the host can't reach itself: draws over the one whose request is being answered. */
export const drawInPage: Draw = async (drawing, questions) => {
  const page = askingPage.getStore();
  return page && pages.has(page) ? page.draw(drawing, questions) : null;
};

/** Runs `hook` each time that the last window has closed, in the order of registration. */
export function onAllWindowsClosed(hook: () => void): void {
  closeHooks.push(hook);
}

/**
 * Runs `hook` when the page whose request is being answered has gone for good: it was closed, or loaded
 * again. Returns the way to end that.
 */
export function onAskingPageGone(hook: () => void): () => void {
  const pageId = askingPage.getStore()?.id;
  if (pageId === undefined) return () => {};
  const entry = { pageId, hook };
  pageHooks.add(entry);
  return () => void pageHooks.delete(entry);
}

/**
 * For whoever opened the window and knows that it is gone for good: the hooks need not wait for a
 * reload. They run when the window's last words have been read.
 */
export async function reportAllWindowsClosed(): Promise<void> {
  await askPagesToFinish();
  runCloseHooks();
}

/**
 * Asks every page for what it still holds, such as a word typed just now. Takes 5 s at most. One that hasn't
 * answered yet isn't asked again: the disk that keeps it waiting may never answer.
 */
export async function askPagesToFinish(): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, LAST_WORDS_TIMEOUT_MS);
  });
  const asked = Array.from(pages).filter((page) => !page.isFinishing);
  const finished = Promise.all(asked.map((page) => page.finish())).then(takeHandovers);
  await Promise.race([finished, timeout]);
  clearTimeout(timer);
}

/** Serves a page over its socket, which has proved that it may ask. The page chose its id. */
export function connectPage(socket: WebSocket, id: string): void {
  const page = new Page(socket, id);
  pages.add(page);
  clearTimeout(reloadTimer);
  haveCloseHooksRun = false;
  sendDeliveries();
  socket.on("close", () => {
    pages.delete(page);
    goingPages.add(page);
    setTimeout(() => goingPages.delete(page), LAST_WORDS_TIMEOUT_MS).unref();
    sendDeliveries(); // after a reload the new page may have come before the old one went
    if (pages.size === 0) reloadTimer = setTimeout(runCloseHooks, RELOAD_TIMEOUT_MS).unref();
    setTimeout(() => {
      // It comes back under the same id when only its connection was lost.
      if (Array.from(pages).some(({ id }) => id === page.id)) return;
      for (const { pageId, hook } of pageHooks) if (pageId === page.id) hook();
    }, RELOAD_TIMEOUT_MS).unref();
  });
}

/**
 * Takes what a leaving page hands over beside its socket, which may be cut off too early. `reading`
 * gives it once it has arrived whole.
 */
export async function takeLastWords(pageId: string, reading: Promise<Frame[]>): Promise<void> {
  const taking = reading.then((frames) => {
    const page = [...goingPages, ...pages].findLast(({ id }) => id === pageId);
    page?.takeLastWords(frames);
  });
  handovers.add(taking);
  try {
    await taking;
  } finally {
    handovers.delete(taking);
  }
}

/** Waits for what pages that have gone left behind, even if it still lies unread in a socket. */
async function takeHandovers(): Promise<void> {
  // One turn of the event loop accepts a connection, the next reads what came over it.
  for (let turn = 0; goingPages.size > 0 && turn < 4; turn++) {
    await new Promise((resolve) => setImmediate(resolve));
    await Promise.allSettled(handovers);
  }
}

function runCloseHooks(): void {
  clearTimeout(reloadTimer);
  if (haveCloseHooksRun) return;
  haveCloseHooksRun = true;
  for (const hook of closeHooks) {
    try {
      hook();
    } catch (error) {
      console.error("[windows] a close hook failed", error);
    }
  }
}

class Page implements ConnectedPage {
  readonly id: string;
  #wire = new Wire((message) => this.#take(message));
  /** The newest request that came over the socket, and those that were handed over beside it. */
  #newestRequest = 0;
  #handedOver = new Set<number>();
  /** Those who wait for its last words. */
  #finishing: (() => void)[] = [];
  #questions = {};
  #choose = (_choice: unknown) => {};

  constructor(socket: WebSocket, id: string) {
    this.id = id;
    this.#wire.open((frame) => socket.send(typeof frame === "string" ? inAscii(frame) : frame));
    socket.on("message", (data: Buffer, isBinary) => {
      try {
        // Handlers get a plain byte array: some methods of a Buffer do other things.
        this.#wire.receive(
          isBinary ? new Uint8Array(data.buffer, data.byteOffset, data.length) : data.toString(),
        );
      } catch (error) {
        console.error("[bridge] a page sent what can't be read", error);
        socket.close(1002);
      }
    });
    socket.on("error", (error) => console.error("[bridge] a page's connection failed", error));
    socket.on("close", () => {
      this.#tellFinished();
      this.#choose(null);
    });
  }

  send(name: EventName, ...payload: unknown[]): void {
    this.#wire.send({ kind: "event", name, payload });
  }

  deliver(id: number, { name, payload }: Delivery): void {
    this.#wire.send({ kind: "delivery", id, name, payload });
  }

  draw: Draw = (drawing, questions) => {
    this.#questions = questions;
    this.#wire.send({ kind: "draw", drawing });
    return new Promise((resolve) => {
      this.#choose = resolve;
    });
  };

  /** Whether it was asked for its last words, and hasn't sent them yet. */
  get isFinishing(): boolean {
    return this.#finishing.length > 0;
  }

  /** Resolves when the page has sent its last words, or has gone. */
  finish(): Promise<void> {
    return new Promise((resolve) => {
      this.#finishing.push(resolve);
      this.#wire.send({ kind: "finish" });
    });
  }

  /** A leaving page says everything twice: only those requests count that aren't known yet. */
  takeLastWords(frames: Frame[]): void {
    const wire = new Wire((message) => {
      if (message.kind !== "request" || message.id <= this.#newestRequest) return;
      if (this.#handedOver.has(message.id)) return;
      this.#handedOver.add(message.id);
      void this.#answer(message.id, message.name, message.args);
    });
    for (const frame of frames) wire.receive(frame);
  }

  #tellFinished(): void {
    for (const resolve of this.#finishing.splice(0)) resolve();
  }

  #take(message: WireMessage): void {
    if (message.kind === "request") {
      this.#newestRequest = message.id;
      if (this.#handedOver.has(message.id)) return;
      void this.#answer(message.id, message.name, message.args);
    } else if (message.kind === "message") {
      void takeMessage(this, message.name, message.payload);
    } else if (message.kind === "delivered") {
      deliveries.delete(message.id);
    } else if (message.kind === "finished") {
      this.#tellFinished();
    } else if (message.kind === "choice") {
      this.#choose(message.choice);
    } else if (message.kind === "host-question") {
      void this.#answerDrawing(message.question as AskedQuestion);
    }
  }

  async #answerDrawing(question: AskedQuestion): Promise<void> {
    const answer = await answerQuestion(this.#questions, question);
    this.#wire.send({ kind: "host-answer", answer });
  }

  async #answer(id: number, name: string, args: unknown[]): Promise<void> {
    try {
      const value = await askingPage.run(this, () => answerRequest(this, name, args));
      this.#wire.send({ kind: "answer", id, value });
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      this.#wire.send({ kind: "failure", id, message });
    }
  }
}

/**
 * The JSON text with escapes for its signs beyond ASCII, if these are few, such as dashes and quotes:
 * with a single one Chromium takes 50 ms to read a frame of 1 MB, else 20. A text in Greek only grows.
 */
function inAscii(json: string): string {
  const bytesBeyond = Buffer.byteLength(json) - json.length;
  if (bytesBeyond === 0 || bytesBeyond > json.length / 20) return json;
  const asEscape = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`;
  return json.replace(/[\u0080-\uffff]/g, asEscape);
}
