import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { setTimeout as sleep } from "node:timers/promises";
import { gzipSync } from "node:zlib";
import { PROJECT } from "../../scripts/project.mjs";
import type { PackManifest } from "../../shared/library";
import { endAfterwards } from "./endings";

const PIECE_BYTES = 16 * 1024;

/** Made for "localhost" alone, and for nobody else to trust. */
const CERTIFICATE = join(PROJECT, "test/harness/localhost.pem");

/** How the server hands out a pack; what is left out goes as it should. */
interface Serving {
  status?: number;
  headers?: Record<string, string>;
  /** Doesn't say how long the pack is. */
  hidesLength?: boolean;
  /** Cuts the connection after as much. */
  breaksAt?: number;
  /** Waits as long before each 16 KB. */
  delayMs?: number;
}

interface OfferedPack extends Serving {
  bytes: Uint8Array;
}

export interface StandInPackServer {
  /** Leads a program there. */
  env: Record<string, string>;
  /** The path of each request. */
  requests: string[];
  /** What the catalog lists, in its order. */
  catalog: PackManifest[];
  /** What it says in place of that. */
  catalogAnswer: {
    status: number;
    body: string | Uint8Array;
    headers?: Record<string, string>;
  } | null;
  /** By the path of their addresses. */
  packs: Map<string, OfferedPack>;
  /**
   * Puts a pack into the catalog, compressed, in place of an earlier one with its id. The manifest may
   * say what it likes.
   */
  offer(
    pack: Partial<PackManifest> & Pick<PackManifest, "id" | "kind">,
    content: unknown,
    serving?: Serving,
  ): PackManifest;
}

/** A stand-in for the server of packs. */
export async function startPackServer({ port = 0 } = {}): Promise<StandInPackServer> {
  const pem = readFileSync(CERTIFICATE);
  const server = createServer({ key: pem, cert: pem }, (request, response) => {
    const path = request.url ?? "";
    offered.requests.push(path);
    const pack = offered.packs.get(path);
    if (pack) return void serve(response, pack);
    const body = JSON.stringify({ version: 1, generated: "today", packs: offered.catalog });
    const answer = offered.catalogAnswer ?? { status: path === "/catalog.json" ? 200 : 404, body };
    response.writeHead(answer.status, answer.headers).end(answer.body);
  });
  await new Promise<void>((resolve) => server.listen(port, "127.0.0.1", resolve));
  endAfterwards(() => {
    server.closeAllConnections();
    server.close();
  });
  const host = `localhost:${(server.address() as AddressInfo).port}`;
  const offered: StandInPackServer = {
    env: {
      QUILLMARSH_LIBRARY_CATALOG_URL: `https://${host}/catalog.json`,
      QUILLMARSH_PACK_HOSTS: host,
      NODE_EXTRA_CA_CERTS: CERTIFICATE,
    },
    requests: [],
    catalog: [],
    catalogAnswer: null,
    packs: new Map(),
    offer(pack, content, serving = {}) {
      const text = typeof content === "string" ? content : JSON.stringify(content);
      const bytes = gzipSync(text);
      const path = `/${encodeURIComponent(pack.id)}-${pack.version ?? "1.0"}.json.gz`;
      offered.packs.set(path, { bytes, ...serving });
      const manifest: PackManifest = {
        name: pack.id,
        version: "1.0",
        url: `https://${host}${path}`,
        sha256: createHash("sha256").update(bytes).digest("hex"),
        sizeBytes: Buffer.byteLength(text),
        ...pack,
      };
      const place = offered.catalog.findIndex(({ id }) => id === pack.id);
      offered.catalog.splice(place < 0 ? offered.catalog.length : place, 1, manifest);
      return manifest;
    },
  };
  return offered;
}

async function serve(response: ServerResponse, pack: OfferedPack): Promise<void> {
  const { bytes, status = 200, headers, hidesLength, breaksAt = bytes.length, delayMs } = pack;
  const length = hidesLength ? {} : { "content-length": bytes.length };
  response.writeHead(status, { ...length, ...headers });
  response.flushHeaders();
  async function* pieces() {
    for (let sent = 0; sent < breaksAt; sent += PIECE_BYTES) {
      if (delayMs) await sleep(delayMs);
      yield bytes.subarray(sent, sent + PIECE_BYTES);
    }
    if (breaksAt < bytes.length) throw new Error("The connection is cut, as the test wants it");
  }
  await pipeline(pieces, response).catch(() => {}); // the asker may have gone, too
}
