import { randomUUID } from "node:crypto";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import { type WebSocket, WebSocketServer } from "ws";
import { sha256 } from "../../main/sync/reconcile";
import { endAfterwards } from "./endings";
import { type NoteRequest, SyncServiceNotes } from "./sync-service";

/** A study at the service. */
interface StoredStudy {
  id: string;
  name: string;
  notes: SyncServiceNotes;
}

/** A sync service on this machine, with all in memory. It takes every e-mail address. */
export interface StandInService {
  /** Its API base. */
  address: string;
  studies: Map<string, StoredStudy>;
  /** Each as "PUT Ruth.md", or "POST /auth/refresh". */
  requests: string[];
  /** What goes wrong from now on. */
  faults: {
    /** The chance that a request gets lost on its way, and again its answer. */
    lossRate?: number;
    delayMs?: number;
    /** Takes requests and never answers them. */
    isSilent?: boolean;
    /** Answers every request with this status. */
    status?: number;
  };
  /** Makes all access tokens worthless that were given so far. */
  expireTokens(): void;
  /** Sends a frame to everybody who listens. */
  tell(frame: unknown): void;
  /** Ends the sockets of events, and nothing else. */
  endSockets(): void;
  /** Ends all connections and takes no new ones, until the returned function is called. */
  cutNetwork(): () => Promise<void>;
}

const PASSWORD = "lamb";
const NOTES_ON_A_PAGE = 500;

export async function startSyncServer(): Promise<StandInService> {
  let accessTokens = new Set<string>();
  /** With the one before each: it is good until its successor is used, as answers get lost. */
  const refreshTokens = new Map<string, string>();
  const listeners = new Set<WebSocket>();
  const server = createServer(async (request, response) => {
    const { faults } = service;
    const isLost = () => Math.random() < (faults.lossRate ?? 0);
    const body = await text(request).catch(() => null); // `null` when the sender has gone
    if (body === null || isLost()) return request.socket.destroy();
    if (faults.isSilent) return;
    if (faults.delayMs) await sleep(faults.delayMs);
    const answer = faults.status ? { status: faults.status, body: {} } : respond(request, body);
    if (isLost()) return request.socket.destroy();
    response.writeHead(answer.status, { "content-type": "application/json" });
    response.end(JSON.stringify(answer.body));
  });
  const sockets = new WebSocketServer({ noServer: true });
  server.on("upgrade", (request, socket, head) => {
    const { pathname, searchParams } = new URL(request.url ?? "", "http://service");
    if (pathname !== "/v1/events" || !accessTokens.has(searchParams.get("token") ?? "")) {
      socket.on("error", () => {}); // a program that ends its connection at once
      socket.end("HTTP/1.1 401 Unauthorized\r\n\r\n");
      return;
    }
    sockets.handleUpgrade(request, socket, head, (client) => {
      client.on("message", () => listeners.add(client)); // it has subscribed
      client.on("close", () => listeners.delete(client));
    });
  });

  function giveTokens({ email = "", earlierToken = "" }) {
    const accessToken = randomUUID();
    accessTokens.add(accessToken);
    const refreshToken = randomUUID();
    refreshTokens.set(refreshToken, earlierToken);
    return { status: 200, body: { accessToken, refreshToken, email: email || undefined } };
  }

  function respond({ method = "", url = "", headers }: IncomingMessage, text: string) {
    const { pathname, searchParams } = new URL(url, "http://service");
    const [studyId = "", path = ""] = (
      /^\/v1\/api\/studies\/([^/]+)\/notes(?:\/([^/]+))?$/.exec(pathname)?.slice(1) ?? []
    ).map((part) => decodeURIComponent(part ?? ""));
    service.requests.push(`${method} ${path || pathname.replace("/v1", "")}`);
    const body = text === "" ? {} : JSON.parse(text);
    if (pathname === "/v1/auth/sign-in") {
      return body.password === PASSWORD ? giveTokens(body) : { status: 401, body: {} };
    }
    if (pathname === "/v1/auth/refresh") {
      const earlierToken = refreshTokens.get(body.refreshToken);
      if (earlierToken === undefined) return { status: 401, body: {} };
      refreshTokens.delete(earlierToken);
      return giveTokens({ earlierToken: body.refreshToken });
    }
    if (!accessTokens.has(headers.authorization?.replace("Bearer ", "") ?? "")) {
      return { status: 401, body: {} };
    }
    if (pathname === "/v1/api/studies") {
      if (method === "POST") return { status: 200, body: describe(addStudy(body.name)) };
      return { status: 200, body: { studies: Array.from(service.studies.values(), describe) } };
    }
    const study = service.studies.get(studyId);
    if (!study) return { status: 404, body: {} };
    if (path === "") return listPage(study, Number(searchParams.get("since") ?? 0));
    return study.notes.answer({
      method: method as NoteRequest["method"],
      path,
      deviceId: "",
      baseHash: searchParams.get("baseHash"),
      ...(searchParams.has("deviceId") && { deviceId: searchParams.get("deviceId") ?? "" }),
      ...body,
    });
  }

  function addStudy(name: string): StoredStudy {
    const study = { id: randomUUID(), name, notes: new SyncServiceNotes() };
    study.notes.onChange = ({ path, deviceId, content }) => {
      const type = typeof content === "string" ? "note.change" : "note.delete";
      const event = { type, studyId: study.id, path, originDeviceId: deviceId };
      setImmediate(() => service.tell({ type: "event", event })); // when the change is made
    };
    service.studies.set(study.id, study);
    return study;
  }

  const listen = (port: number) =>
    new Promise<void>((resolve) => server.listen(port, "127.0.0.1", resolve));
  const endSockets = () => {
    for (const client of sockets.clients) client.terminate();
  };
  const close = () => {
    endSockets();
    server.closeAllConnections();
    server.close();
  };
  await listen(0);
  endAfterwards(close);
  const { port } = server.address() as AddressInfo;
  const service: StandInService = {
    address: `http://127.0.0.1:${port}/v1`,
    studies: new Map(),
    requests: [],
    faults: {},
    expireTokens() {
      accessTokens = new Set();
    },
    tell(frame) {
      for (const client of listeners) client.send(JSON.stringify(frame));
    },
    endSockets,
    cutNetwork() {
      close();
      return () => listen(port);
    },
  };
  return service;
}

function describe({ id, name, notes }: StoredStudy) {
  return { id, name, noteCount: notes.list().size, updatedAt: "now" };
}

function listPage({ notes }: StoredStudy, start: number) {
  const all = Array.from(notes.list(), ([path, content]) => ({
    path,
    content,
    contentHash: sha256(content),
    updatedAt: "now",
  }));
  const end = start + NOTES_ON_A_PAGE;
  const nextCursor = end < all.length ? String(end) : null;
  return { status: 200, body: { notes: all.slice(start, end), nextCursor } };
}
