/*
 * Sends the calls of `createApi` through a `Connection` and a socket to a page server in the same
 * process, so that a test can watch both ends of the bridge. One server, one connection and the
 * mocks behind the handlers serve all tests. Two of them close the server and start it at the same
 * port again, then wait until the page is connected before they go on.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { allHandlersReady, createIpcHandler, onMessage } from "../main/frame/ipc";
import { type PageServer, startPageServer } from "../main/frame/page-server";
import { askPagesToFinish, broadcast, deliverToMainWindow } from "../main/frame/windows";
import { type Api, BRIDGE_CONTRACT } from "../shared/bridge-contract";
import type { ArgumentType } from "../shared/bridge-types";
import { keyProtocol, WIRE_PROTOCOL } from "../shared/wire";
import { createApi } from "./api";
import { Connection } from "./connection";

const KEY = "the-key-of-this-start";
/**
 * Values that are easily lost on the way: plain JSON would turn `NaN` and the `undefined` in the
 * array into null, and bytes into an object with numbered keys.
 */
const SAMPLES: Record<ArgumentType, unknown> = {
  string: "",
  "non-empty-string": "Ruth",
  number: Number.NaN,
  boolean: false,
  object: { bytes: new Uint8Array(3) },
  array: [undefined, null],
  uint8array: new Uint8Array(0),
};

type AnyFunction = (...args: unknown[]) => unknown;

const rows = Object.entries(BRIDGE_CONTRACT).flatMap(([family, methods]) =>
  Object.entries(methods).map(([method, row]) => ({ family, method, row })),
);

let server: PageServer;
let api: Api;
const sayLastWords = vi.fn();
const answerRequest = vi.fn();
const takeMessage = vi.fn();

beforeAll(async () => {
  // Port 0 lets the system choose a free one.
  server = await startServer(0);
  const connection = new Connection({
    adviseOnLoss: () => "Please try again.",
    openSocket,
    sayLastWords,
    postLastWords: () => false,
  });
  connection.connect();
  api = createApi(connection);
  // Rows of events get no handler here, as they go from the back end to the page. The name comes
  // first in what a mock receives, so a call that ends at the wrong handler is noticed.
  for (const { row } of rows) {
    if (row.kind === "request") {
      createIpcHandler(row.name, (_sender, ...args) => answerRequest(row.name, ...args));
    }
    if (row.kind === "message") {
      onMessage(row.name, (_sender, ...payload) => takeMessage(row.name, ...payload));
    }
  }
  allHandlersReady();
});

afterAll(() => server.close());

function startServer(port: number): Promise<PageServer> {
  return startPageServer({ port, pageFolder: "/nowhere", key: KEY, theme: () => "dark" });
}

/**
 * Reads `server` at each call, so that an attempt after a restart finds the new one.
 */
async function openSocket(): Promise<globalThis.WebSocket> {
  await fetch(server.origin); // fails when nobody listens, as the page's question for a proof does
  const protocols = [WIRE_PROTOCOL, keyProtocol(KEY)];
  const socket = new WebSocket(server.origin.replace("http", "ws"), protocols, {
    origin: server.origin,
  });
  // Without a listener Node would throw the error of a socket that fails.
  socket.on("error", () => {}); // as in a browser, where only "close" counts
  return socket as unknown as globalThis.WebSocket;
}

test.each(rows)("$family.$method passes on its arguments", async ({ family, method, row }) => {
  const call = (api as unknown as Record<string, Record<string, AnyFunction>>)[family]?.[method];
  if (row.kind === "request") {
    const schema: readonly ArgumentType[] = row.schema;
    // What follows the schema must cross too: a schema of one string gives "", "a" and { b: 2 },
    // and the answer has the row's name before them.
    const args = [...schema.map((type) => SAMPLES[type]), "a", { b: 2 }];
    answerRequest.mockImplementationOnce((...received) => received);
    expect(await call?.(...args)).toEqual([row.name, ...args]);
  } else if (row.kind === "message") {
    call?.("a", { b: 2 });
    // A message has no answer to await, so its arrival is polled for.
    await vi.waitFor(() => expect(takeMessage).toHaveBeenCalledWith(row.name, "a", { b: 2 }));
  } else {
    const heard = vi.fn();
    const end = call?.(heard) as () => void;
    (broadcast as AnyFunction)(row.name, "a", { b: 2 });
    await vi.waitFor(() => expect(heard).toHaveBeenCalledWith("a", { b: 2 }));
    end();
  }
});

test("the back end tells apart what is absent from what is null", async () => {
  answerRequest.mockImplementation((_name, ...args) => args);
  // The number of arguments is kept: one here, two in the next call, though the second is
  // undefined.
  expect(await api.study.createTopic("/study")).toEqual(["/study"]);
  expect(await api.study.createTopic("/study", undefined)).toEqual(["/study", undefined]);
  expect(await api.sync.enableSync("/study")).toEqual(["/study", {}]);
});

test("a failure in the back end reaches the caller with its message", async () => {
  answerRequest.mockRejectedValueOnce(new Error("Name cannot be empty"));
  // The anchors rule out anything added before or after the message.
  await expect(api.study.renameFile("/study/a.md", "")).rejects.toThrow(/^Name cannot be empty$/);
  // JSON has no form for a BigInt. The caller must hear of an answer that can't be sent, rather
  // than wait for it forever.
  answerRequest.mockResolvedValueOnce(1n);
  await expect(api.bible.listBooks()).rejects.toThrow("BigInt");
});

test("each subscription is ended by its own function alone", async () => {
  const heard: string[] = [];
  const handler = (id: string) => heard.push(id);
  const endFirst = api.menu.onCommand(handler);
  const endSecond = api.menu.onCommand(handler);
  const send = async (id: string) => {
    broadcast("menu:command", id);
    await api.app.getInfo(); // answered after the event
  };
  await send("both");
  endFirst();
  // Ending the first subscription again must not end the second, which has the same handler: "one"
  // is still heard once.
  endFirst();
  await send("one");
  endSecond();
  await send("none");
  expect(heard).toEqual(["both", "both", "one"]);
});

test("waits for the last words of a page, and for what follows from them", async () => {
  const written: string[] = [];
  answerRequest.mockImplementation(async (_name, path) => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    written.push(path);
  });
  const earlier = api.study.writeFile("earlier", "");
  // Each request here starts only after the one before has been answered, about 20 ms later.
  // `#finish` must therefore let the chain go on before it looks whether anything is still
  // waiting, or it would report the end before "last" is written.
  sayLastWords.mockImplementationOnce(async () => {
    await earlier;
    await api.study.writeFile("last", "");
    await api.study.writeFile("very last", "");
  });
  await askPagesToFinish();
  expect(written).toEqual(["earlier", "last", "very last"]);
});

test("a delivery waits for whoever subscribes, and happens once although the connection ends", async () => {
  deliverToMainWindow("study:deep-link", { kind: "bible", ref: "Ruth 1" });
  await api.app.getInfo(); // answered after the delivery
  let finish = () => {};
  const follow = vi.fn(
    () =>
      new Promise<void>((resolve) => {
        finish = resolve;
      }),
  );
  const end = api.study.onDeepLink(follow);
  // `finish` is the function that ends the handler only after `follow` was called. Until then the
  // delivery isn't confirmed, so the server can close in the middle of it.
  await vi.waitFor(() => expect(follow).toHaveBeenCalledWith({ kind: "bible", ref: "Ruth 1" }));
  await server.close();
  server = await startServer(server.port);
  // A request made between two attempts fails when the next attempt does, so it is made again
  // until one gets through.
  await vi.waitFor(() => api.app.getInfo(), 5000); // connected again, and delivered again
  finish();
  await api.app.getInfo();
  expect(follow).toHaveBeenCalledOnce();
  end();
});

test("when the connection ends, waiting requests fail and subscriptions go on", async () => {
  answerRequest.mockReturnValueOnce(new Promise(() => {}));
  const waiting = api.study.pickFolder();
  const heard = new Promise((resolve) => api.menu.onCommand(resolve));
  // Its answer shows that the back end has taken the request before it, and with it the promise
  // that never resolves.
  await api.app.getInfo();
  await server.close();
  await expect(waiting).rejects.toThrow("lost its connection");
  await expect(api.study.pickFolder()).rejects.toThrow("lost its connection");

  server = await startServer(server.port);
  // Requests that fail without a connection don't reach the mock, so this single answer is left
  // for the one that does.
  answerRequest.mockResolvedValueOnce("1.9.7");
  await vi.waitFor(async () => expect(await api.updater.getChangelog()).toBe("1.9.7"), 5000);
  broadcast("menu:command", "open-study");
  expect(await heard).toBe("open-study");
});
