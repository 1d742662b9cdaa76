import {
  BRIDGE_CONTRACT,
  type MessageName,
  type Payload,
  type RequestCall,
  type RequestName,
} from "../../shared/bridge-contract";
import type { ArgumentType } from "../../shared/bridge-types";
import type { ConnectedPage } from "./windows";

type RequestHandler = (sender: ConnectedPage, ...args: unknown[]) => unknown;
type MessageHandler = (sender: ConnectedPage, ...payload: unknown[]) => void;

const requestHandlers = new Map<string, RequestHandler>();
const messageHandlers = new Map<string, MessageHandler>();

const schemas = new Map<string, readonly ArgumentType[]>(
  Object.values(BRIDGE_CONTRACT)
    .flatMap((family) => Object.values(family))
    .flatMap((row) => (row.kind === "request" ? [[row.name, row.schema]] : [])),
);

let tellReady = () => {};
/** Resolves once every service is registered. */
export const handlersReady = new Promise<void>((resolve) => {
  tellReady = resolve;
});

/** Says that every service is registered. What pages asked before this moment is answered now. */
export function allHandlersReady(): void {
  tellReady();
}

/**
 * Registers the one answerer of a request. The arguments that the contract's row has type words for
 * are tested before it runs; all others reach it as the caller passed them, whatever their type.
 */
export function createIpcHandler<Name extends RequestName>(
  name: Name,
  handler: (
    sender: ConnectedPage,
    ...args: Parameters<RequestCall<Name>>
  ) => ReturnType<RequestCall<Name>> | Promise<ReturnType<RequestCall<Name>>>,
): void {
  if (requestHandlers.has(name)) throw new Error(`"${name}" has a handler already`);
  requestHandlers.set(name, handler as RequestHandler);
}

/** Listens to a message that nobody answers. What it carries is untested. */
export function onMessage<Name extends MessageName>(
  name: Name,
  handler: (sender: ConnectedPage, ...payload: Payload<Name>) => void,
): void {
  if (messageHandlers.has(name)) throw new Error(`"${name}" has a handler already`);
  messageHandlers.set(name, handler as MessageHandler);
}

/** Runs the handler of a request and hands back its answer. */
export async function answerRequest(
  sender: ConnectedPage,
  name: string,
  args: unknown[],
): Promise<unknown> {
  await handlersReady;
  const handler = requestHandlers.get(name);
  if (!handler) throw new Error(`Quillmarsh can't do this here: nothing answers "${name}"`);
  schemas.get(name)?.forEach((type, i) => {
    if (matches(args[i], type)) return;
    throw new Error(`[${name}] arg ${i} must be ${type} (got ${describe(args[i])})`);
  });
  return handler(sender, ...args);
}

/** Hands a message to its listener. */
export async function takeMessage(
  sender: ConnectedPage,
  name: string,
  payload: unknown[],
): Promise<void> {
  await handlersReady;
  try {
    messageHandlers.get(name)?.(sender, ...payload);
  } catch (error) {
    console.error(`[${name}] failed`, error);
  }
}

/** Whether an argument is what the type word says. */
export function matches(arg: unknown, type: ArgumentType): boolean {
  switch (type) {
    case "string":
      return typeof arg === "string";
    case "non-empty-string":
      return typeof arg === "string" && arg !== "";
    case "number":
      return typeof arg === "number";
    case "boolean":
      return typeof arg === "boolean";
    case "object":
      return typeof arg === "object" && arg !== null && !Array.isArray(arg);
    case "array":
      return Array.isArray(arg);
    case "uint8array":
      return arg instanceof Uint8Array;
    default:
      return false;
  }
}

/** The kind of a value, as error messages name it. A missing argument is "undefined". */
export function describe(value: unknown): string {
  if (value === null) return "null";
  if (Array.isArray(value)) return "array";
  if (value instanceof Uint8Array) return "Uint8Array";
  return typeof value;
}
