import { type Aside, packData, unpackData } from "./plain-data";

/** What the window and the back end say to each other. */
export type WireMessage =
  | { kind: "request"; id: number; name: string; args: unknown[] }
  | { kind: "answer"; id: number; value: unknown }
  | { kind: "failure"; id: number; message: string }
  /** From the window, answered by nobody. */
  | { kind: "message"; name: string; payload: unknown[] }
  | { kind: "event"; name: string; payload: unknown[] }
  /** An event that must not get lost, and the page's word that it has been dealt with. */
  | { kind: "delivery"; id: number; name: string; payload: unknown[] }
  | { kind: "delivered"; id: number }
  /** What the host draws over a page in a browser that isn't its own: see `main/host/drawing.ts`. */
  | { kind: "draw"; drawing: unknown }
  | { kind: "choice"; choice: unknown }
  /** What the drawing asks the host meanwhile, and what it hears. */
  | { kind: "host-question"; question: unknown }
  | { kind: "host-answer"; answer: unknown }
  /** The window is about to close: the page sends its last words, then "finished". */
  | { kind: "finish" }
  | { kind: "finished" };

/** The subprotocol that both ends name when they connect. */
export const WIRE_PROTOCOL = "quillmarsh";

/** Where the page keeps the key of this start: it outlives a reload, but not the window. */
export const KEY_ITEM = "quillmarsh:key";

/**
 * A path of the page's own origin as the page asks for it, with a part of the key behind the first
 * segment. A cookie alone wouldn't do, as the browser shows it to the servers at all other ports of this
 * machine. Not the whole key, as addresses are copied along with pictures.
 */
export function withSecret(path: string, key: string): string {
  return path.replace(/^\/[^/]+/, (segment) => `${segment}/${key.slice(-SECRET_LENGTH)}`);
}

const SECRET_LENGTH = 16;

/**
 * The page asks for such a path with a random word behind it, before it says anything. The answer is the
 * path's HMAC (SHA-256, in hex), which nobody can tell who doesn't know the key of this start.
 */
export const PROOF_PREFIX = "/proof/";

/** How the page offers the key of this start, as a second subprotocol that nobody answers with. */
export function keyProtocol(key: string): string {
  return `key.${key}`;
}

const SLICE_BYTES = 1024 * 1024;
const MAX_UNANSWERED_SLICES = 4;
const SLICE_RECEIVED = "received";

/** A message whose text is here and whose byte arrays are on their way. */
interface ArrivingMessage {
  message: unknown;
  asides: Aside[];
  /** The lengths of its byte arrays, and those that are complete. */
  sizes: number[];
  bytes: Uint8Array[];
  /** The array that arrives in several slices, and how much of it has. */
  partial: Uint8Array | null;
  offset: number;
}

/**
 * One end of the connection. Messages arrive in the order in which they were sent: a text frame for
 * each, followed by its byte arrays in slices. Few slices travel at a time, because a window that
 * sends or gets 300 MB at once stands still for a second.
 */
export class Wire {
  #onMessage: (message: WireMessage) => void;
  #sendFrame: ((frame: string | Uint8Array) => void) | null = null;
  #outgoing: (string | Uint8Array)[] = [];
  #unansweredSlices = 0;
  #arriving: ArrivingMessage | null = null;

  constructor(onMessage: (message: WireMessage) => void) {
    this.#onMessage = onMessage;
  }

  /** The connection stands: what has waited goes out, and all that follows. */
  open(sendFrame: (frame: string | Uint8Array) => void): void {
    this.#sendFrame = sendFrame;
    this.#sendWaiting();
  }

  /** Byte arrays are not copied: leave them as they are until the message has been answered. */
  send(message: WireMessage): void {
    this.#outgoing.push(...framesOf(message));
    this.#sendWaiting();
  }

  /** Takes a frame from the other end. Fails when it makes no sense; the connection is then void. */
  receive(frame: string | Uint8Array): void {
    if (frame === SLICE_RECEIVED) {
      this.#unansweredSlices--;
      this.#sendWaiting();
      return;
    }
    if (typeof frame === "string") {
      const [message, asides = []] = JSON.parse(frame) as [unknown, Aside[]?];
      const sizes = asides.map(([, what]) => what).filter((what) => typeof what === "number");
      this.#arriving = { message, asides, sizes, bytes: [], partial: null, offset: 0 };
    } else {
      if (!this.#arriving) throw new Error("Bytes arrived that belong to no message");
      takeSlice(this.#arriving, frame);
      this.#sendFrame?.(SLICE_RECEIVED);
    }
    const { message, asides, sizes, bytes } = this.#arriving;
    if (bytes.length < sizes.length) return;
    this.#arriving = null;
    this.#onMessage(unpackData(message, asides, bytes) as WireMessage);
  }

  #sendWaiting(): void {
    while (this.#sendFrame && this.#outgoing.length > 0) {
      const isSlice = typeof this.#outgoing[0] !== "string";
      if (isSlice && this.#unansweredSlices >= MAX_UNANSWERED_SLICES) return;
      if (isSlice) this.#unansweredSlices++;
      this.#sendFrame(this.#outgoing.shift() as string | Uint8Array);
    }
  }
}

/** A message as it travels: its text, then the slices of its byte arrays. */
export function framesOf(message: WireMessage): (string | Uint8Array)[] {
  const { json, asides, bytes } = packData(message);
  const text = JSON.stringify(asides.length > 0 ? [json, asides] : [json]);
  return [text, ...bytes.flatMap(slicesOf)];
}

/** Views of the array, at least one: an empty array travels as an empty slice. */
function slicesOf(array: Uint8Array): Uint8Array[] {
  const count = Math.max(1, Math.ceil(array.length / SLICE_BYTES));
  return Array.from({ length: count }, (_, i) =>
    array.subarray(i * SLICE_BYTES, (i + 1) * SLICE_BYTES),
  );
}

function takeSlice(arriving: ArrivingMessage, slice: Uint8Array): void {
  const size = arriving.sizes[arriving.bytes.length] ?? 0;
  arriving.partial ??= new Uint8Array(size);
  arriving.partial.set(slice, arriving.offset);
  arriving.offset += slice.length;
  if (arriving.offset < size) return;
  arriving.bytes.push(arriving.partial);
  arriving.partial = null;
  arriving.offset = 0;
}
