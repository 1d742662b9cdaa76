import { createHash, createHmac, timingSafeEqual } from "node:crypto";
import { readFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, resolve, sep } from "node:path";
import { buffer } from "node:stream/consumers";
import { WebSocketServer } from "ws";
import { FEEDBACK_URL } from "../../shared/deployment";
import type { ThemeMode } from "../../shared/settings";
import { keyProtocol, PROOF_PREFIX, WIRE_PROTOCOL, withSecret } from "../../shared/wire";
import { handlersReady } from "./ipc";
import { connectPage, takeLastWords } from "./windows";

/** Belongs to every answer: a page elsewhere could lay the program invisibly under its own buttons. */
export const FRAME_POLICY = "frame-ancestors 'self'";

/** The page loads nothing from elsewhere, and asks nobody there but who takes its feedback. */
export const CONTENT_POLICY = [
  FRAME_POLICY,
  "default-src 'self'",
  "form-action 'none'", // nor do the frames that a stranger's canvas may hold
  `connect-src 'self' ${FEEDBACK_URL}`,
  "script-src 'self' blob:",
  "worker-src blob:",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' blob:",
].join("; ");

const NOTHING_HERE = "There is nothing at this address";

const CONTENT_TYPES: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

export interface PageServerOptions {
  /** 0 takes any free port. */
  port: number;
  /** Where the built page lies, `index.html` and all that it loads. */
  pageFolder: string;
  /**
   * Whoever has the key can do all that the program can. It never stands in a request's address, in
   * a log or on a command line.
   */
  key: string;
  /** The stored theme, asked for whenever the page loads. */
  theme: () => ThemeMode | Promise<ThemeMode>;
}

export interface PageServer {
  origin: string;
  port: number;
  key: string;
  close(): Promise<void>;
}

/** Answers a request of the program's own page. */
type PathHandler = (request: IncomingMessage, response: ServerResponse) => void | Promise<void>;

/** By the beginning of their paths. */
const pathHandlers = new Map<string, PathHandler>([["/last-words/", answerLastWords]]);

/**
 * Lets `handler` answer the page's requests whose path begins with `prefix`, such as "/pictures/".
 * Pictures, sound and frames can't come over the bridge.
 */
export function servePath(prefix: string, handler: PathHandler): void {
  pathHandlers.set(prefix, handler);
}

/** Serves the page and its connection to this machine alone. Fails when the port is taken. */
export async function startPageServer(options: PageServerOptions): Promise<PageServer> {
  const server = createServer();
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port, "127.0.0.1", resolve);
  });
  const { port } = server.address() as AddressInfo;
  const host = `127.0.0.1:${port}`;
  const origin = `http://${host}`;
  const sign = (text: string) => createHmac("sha256", options.key).update(text).digest("hex");
  // Cookies are shared by all ports of the machine, and a second program may run on another.
  const cookie = `quillmarsh-${port}=${sign("cookie")}`;

  const sockets = new WebSocketServer({
    noServer: true,
    handleProtocols: () => WIRE_PROTOCOL,
    maxPayload: 0, // a note may be as long as it likes
  });
  sockets.on("headers", (headers) => {
    headers.push(`Set-Cookie: ${cookie}; Path=/; HttpOnly; SameSite=Strict`);
  });

  server.on("upgrade", (request, socket, head) => {
    const offered = request.headers["sec-websocket-protocol"]?.split(/, */) ?? [];
    const hasKey = offered.some((protocol) => isSameSecret(protocol, keyProtocol(options.key)));
    if (request.headers.host === host && request.headers.origin === origin && hasKey) {
      sockets.handleUpgrade(request, socket, head, (page) => {
        connectPage(page, request.url?.slice(1) ?? "");
      });
    } else {
      socket.on("error", () => {}); // the other end may have gone, and nothing is lost
      socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n");
    }
  });

  server.on("request", async (request, response) => {
    try {
      await answer(request, response);
    } catch (error) {
      if (response.destroyed) return; // whoever asked has gone
      console.error("[page-server] a request failed", error);
      if (response.headersSent) response.destroy();
      else refuse(response, 500, "Quillmarsh could not answer this request");
    }
  });

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader("Content-Security-Policy", CONTENT_POLICY);
    // A page that has opened this one in a new tab could lead that tab elsewhere later.
    response.setHeader("Cross-Origin-Opener-Policy", "same-origin");
    // A page elsewhere can point its own name at this machine: then the Host is that name.
    const { host: askedHost, origin: askingOrigin = origin } = request.headers;
    if (askedHost !== host || askingOrigin !== origin) {
      return refuse(response, 403, `Quillmarsh answers at ${origin} alone`);
    }
    const { url = "/" } = request;
    if (!URL.canParse(url, origin)) return refuse(response, 404, NOTHING_HERE);
    const { pathname } = new URL(url, origin);
    if (isFromElsewhere(request) && !(pathname === "/" && isFollowedLink(request))) {
      return refuse(response, 403, "Quillmarsh answers its own page alone");
    }
    // Last words are posted and must not wait for the disk, as `windows.ts` gives them few turns.
    const file =
      request.method !== "POST" &&
      (await readPageFile(options, pathname === "/" ? "/index.html" : pathname));
    if (file) {
      response.writeHead(200, file.headers).end(file.content);
      return;
    }

    if (pathname.startsWith(PROOF_PREFIX)) {
      response.end(sign(pathname));
      return;
    }
    await handlersReady;
    const prefix = Array.from(pathHandlers.keys()).find((start) => pathname.startsWith(start));
    const handler = pathHandlers.get(prefix ?? "");
    if (!prefix || !handler) return refuse(response, 404, NOTHING_HERE);
    const cookies = request.headers.cookie?.split("; ") ?? [];
    const ownPrefix = withSecret(prefix, options.key);
    const isOwnAddress = isSameSecret(pathname.slice(0, ownPrefix.length), ownPrefix);
    if (!isOwnAddress || !cookies.some((sent) => isSameSecret(sent, cookie))) {
      return refuse(response, 403, "Only Quillmarsh's own window may see this");
    }
    request.url = prefix + request.url?.slice(ownPrefix.length);
    await handler(request, response);
  }

  return {
    origin,
    port,
    key: options.key,
    async close() {
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** Whether another page has asked. Pages at other ports of this machine count as "same-site". */
function isFromElsewhere({ headers }: IncomingMessage): boolean {
  const site = headers["sec-fetch-site"] ?? "none"; // older browsers don't tell
  return site !== "same-origin" && site !== "none";
}

/** Whether what was asked for is to fill a tab, as when the person clicks a link. */
function isFollowedLink({ method, headers }: IncomingMessage): boolean {
  return method === "GET" && headers["sec-fetch-dest"] === "document";
}

/** A file of the built page with its headers, or null when the page has no such file. */
async function readPageFile({ pageFolder, theme }: PageServerOptions, pathname: string) {
  let path: string;
  let content: string | Buffer;
  try {
    path = resolve(pageFolder, `.${decodeURIComponent(pathname)}`);
    if (!path.startsWith(resolve(pageFolder) + sep)) return null;
    content = await readFile(path);
  } catch {
    return null;
  }
  const isPage = pathname === "/index.html";
  if (isPage) content = content.toString().replace("%THEME%", await theme());
  return {
    content,
    headers: {
      ...(isPage && { "Content-Security-Policy": policyOf(content.toString()) }),
      "Content-Type": CONTENT_TYPES[extname(path)] ?? "application/octet-stream",
      // The names of the assets change with their content.
      "Cache-Control": pathname.startsWith("/assets/")
        ? "public, max-age=31536000, immutable"
        : "no-store",
    },
  };
}

/** The page has one script in itself, which lists what is in its late parts. */
function policyOf(page: string): string {
  const [, list] = /<script type="importmap">(.*?)<\/script>/s.exec(page) ?? [];
  if (list === undefined) return CONTENT_POLICY;
  const hash = createHash("sha256").update(list).digest("base64");
  return CONTENT_POLICY.replace("script-src", `script-src 'sha256-${hash}'`);
}

export function refuse(response: ServerResponse, status: number, message: string): void {
  response.writeHead(status, { "Content-Type": "text/plain; charset=utf-8" }).end(message);
}

/** Compares without telling by its duration how much of a guess was right. */
function isSameSecret(guess: string, secret: string): boolean {
  const [a, b] = [guess, secret].map((text) => createHash("sha256").update(text).digest());
  return timingSafeEqual(a as Buffer, b as Buffer);
}

/**
 * Takes what a leaving page could not trust to its socket. It waits for the cookie, which has no
 * other meaning.
 */
async function answerLastWords(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const [, , pageId = "", number = ""] = request.url?.split("/") ?? [];
  await takeLastWords(pageId, readFrames(request));
  response.setHeader("Set-Cookie", `${pageId}=${number}; Path=/; Max-Age=5; SameSite=Strict`).end();
}

async function readFrames(request: IncomingMessage): Promise<(string | Uint8Array)[]> {
  const body = await buffer(request);
  let end = 0;
  return String(request.headers["quillmarsh-frames"])
    .split(" ")
    .map((frame) => {
      const [kind, size] = frame.split(":");
      const start = end;
      end += Number(size);
      return kind === "text"
        ? body.toString("utf8", start, end)
        : new Uint8Array(body.subarray(start, end));
    });
}
