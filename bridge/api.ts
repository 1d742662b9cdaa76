import { BRIDGE_CONTRACT, type BridgeMethods } from "../shared/bridge-contract";

/** What carries the calls of `api` to the back end. */
export interface Transport {
  request(name: string, args: unknown[]): Promise<unknown>;
  send(name: string, payload: unknown[]): void;
  subscribe(name: string, handler: (...payload: unknown[]) => void): () => void;
}

/** A method for each row of the contract, which only forwards. */
export function createApi(transport: Transport): BridgeMethods {
  const api = Object.fromEntries(
    Object.entries(BRIDGE_CONTRACT).map(([family, rows]) => [
      family,
      Object.fromEntries(
        Object.entries(rows).map(([method, row]) => [method, createMethod(row, transport)]),
      ),
    ]),
  ) as BridgeMethods;
  return {
    ...api,
    sync: {
      ...api.sync,
      // The sync service gets a record of options in any case.
      enableSync: (studyRoot, options = {}) => api.sync.enableSync(studyRoot, options),
    },
  };
}

function createMethod(
  { kind, name }: { kind: "request" | "message" | "event"; name: string },
  transport: Transport,
) {
  switch (kind) {
    case "request":
      return (...args: unknown[]) => transport.request(name, args);
    case "message":
      return (...payload: unknown[]) => transport.send(name, payload);
    case "event":
      return (handler: (...payload: unknown[]) => void) => transport.subscribe(name, handler);
  }
}
