import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { pipeline } from "node:stream/promises";
import { setTimeout as sleep } from "node:timers/promises";
import { endAfterwards } from "./endings";

const PIECE_BYTES = 64 * 1024;

/** How the hub serves a file; what is left out goes as it should. */
interface Serving {
  sizeBytes?: number;
  status?: number;
  /** Doesn't say how long the file is. */
  hidesLength?: boolean;
  /** Cuts the connection after as much. */
  breaksAt?: number;
  /** Waits as long before each 64 KB. */
  delayMs?: number;
  /** Takes the request and never answers. */
  isSilent?: boolean;
}

/** A repository as the hub lists it, with the path and size of each file. */
interface Repository {
  id: string;
  downloads?: number;
  likes?: number;
  files?: Record<string, number>;
}

/** A stand-in for the model hub. `HF_ENDPOINT` leads the program there. */
export interface StandInHub {
  address: string;
  /** The path of each request. */
  requests: string[];
  /** By the name of the file; "default" is for all others. */
  files: Record<string, Serving>;
  repositories: Repository[];
  /** What a search or a listing gets instead of its answer. */
  answer: { status: number; body: string } | null;
}

export async function startModelHub(): Promise<StandInHub> {
  const server = createServer((request, response) => {
    const path = request.url ?? "";
    hub.requests.push(path);
    const { pathname, searchParams } = new URL(path, hub.address);
    if (pathname.startsWith("/api/")) return answer(response, pathname, searchParams);
    const name = decodeURIComponent(pathname).split("/").at(-1) ?? "";
    void serve(response, hub.files[name] ?? hub.files.default ?? { status: 404 });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  endAfterwards(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const hub: StandInHub = {
    address: `http://127.0.0.1:${port}`,
    requests: [],
    files: {},
    repositories: [],
    answer: null,
  };

  function answer(response: ServerResponse, path: string, parameters: URLSearchParams): void {
    if (hub.answer) {
      response.writeHead(hub.answer.status).end(hub.answer.body);
      return;
    }
    const search = parameters.get("search");
    const repository = hub.repositories.find(({ id }) => path === `/api/models/${id}/tree/main`);
    const files = Object.entries(repository?.files ?? {});
    const found = repository
      ? files.map(([path, size]) => ({ type: "file", path, size }))
      : hub.repositories.filter(({ id }) => id.toLowerCase().includes(search ?? ""));
    response.end(JSON.stringify(found));
  }
  return hub;
}

async function serve(response: ServerResponse, serving: Serving): Promise<void> {
  const { sizeBytes = 0, status = 200, hidesLength, breaksAt = sizeBytes, delayMs } = serving;
  if (serving.isSilent) return;
  response.writeHead(status, hidesLength ? {} : { "content-length": sizeBytes });
  response.flushHeaders();
  async function* pieces() {
    const piece = Buffer.alloc(PIECE_BYTES, "model ");
    for (let sent = 0; sent < breaksAt; sent += PIECE_BYTES) {
      if (delayMs) await sleep(delayMs);
      yield piece.subarray(0, sizeBytes - sent);
    }
    if (breaksAt < sizeBytes) throw new Error("The connection is cut, as the test wants it");
  }
  await pipeline(pieces, response).catch(() => {}); // the asker may have gone, too
}
