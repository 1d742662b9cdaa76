/**
 * The words with which a row of the contract names the type of an argument; see `matches` in the
 * back end's request frame for what each accepts.
 */
export type ArgumentType =
  "string" | "non-empty-string" | "number" | "boolean" | "object" | "array" | "uint8array";

// biome-ignore lint/suspicious/noExplicitAny: any signature at all
type Signature = (...args: any[]) => unknown;

/** A named request: the window asks, the back end answers once. */
export interface RequestRow<Name extends string = string, Call extends Signature = Signature> {
  kind: "request";
  name: Name;
  /** The types of the leading arguments, tested before the handler runs. */
  schema: readonly ArgumentType[];
  /** For the compiler alone: arguments and answer. */
  call?: Call;
}

/** A named event that the back end pushes to the windows. */
export interface EventRow<Name extends string = string, Payload extends unknown[] = unknown[]> {
  kind: "event";
  name: Name;
  payload?: Payload;
}

/** A message from the window that nobody answers. */
export interface MessageRow<Name extends string = string, Payload extends unknown[] = unknown[]> {
  kind: "message";
  name: Name;
  payload?: Payload;
}

export function request<const Name extends string>(name: Name, ...schema: ArgumentType[]) {
  return {
    as: <Call extends Signature>(): RequestRow<Name, Call> => ({ kind: "request", name, schema }),
  };
}

export function event<const Name extends string>(name: Name) {
  return {
    of: <Payload extends unknown[]>(): EventRow<Name, Payload> => ({ kind: "event", name }),
  };
}

export function message<const Name extends string>(name: Name) {
  return {
    of: <Payload extends unknown[]>(): MessageRow<Name, Payload> => ({ kind: "message", name }),
  };
}

/** What the window calls for a row: a request, a subscription that hands back its end, a message. */
export type BridgeMethod<Row> =
  Row extends RequestRow<string, infer Call>
    ? (...args: Parameters<Call>) => Promise<ReturnType<Call>>
    : Row extends EventRow<string, infer Payload>
      ? (handler: (...payload: Payload) => void) => () => void
      : Row extends MessageRow<string, infer Payload>
        ? (...payload: Payload) => void
        : never;
