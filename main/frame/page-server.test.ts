/*
 * Starts one real server on a free port, over a small built page in a temporary folder, and checks
 * what it gives and to whom. All tests share that server and change nothing in it, so they need no
 * order among themselves. `ask` sends plain HTTP requests, `openSocket` tries the page's
 * connection; both send what gets through by default, so that a case spoils one thing at a time.
 */
import { createHash, createHmac } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { get, type IncomingMessage, type OutgoingHttpHeaders } from "node:http";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { keyProtocol, PROOF_PREFIX, WIRE_PROTOCOL, withSecret } from "../../shared/wire";
import { endAtLast } from "../../test/harness/endings";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { allHandlersReady } from "./ipc";
import { type PageServer, servePath, startPageServer } from "./page-server";

const KEY = "the-key-of-this-start";

let server: PageServer;

beforeAll(async () => {
  const folder = await makeTemporaryFolder("file");
  const pageFolder = join(folder, "page");
  await mkdir(join(pageFolder, "assets"), { recursive: true });
  // Holds the two things that the server works on: `%THEME%`, which it fills in at each load, and
  // an import map whose text, `{}`, it hashes for the policy.
  await writeFile(
    join(pageFolder, "index.html"),
    '<html data-theme="%THEME%"><script type="importmap">{}</script>',
  );
  await writeFile(join(pageFolder, "assets/main-1a2b.js"), "start()");
  // Lies beside the page's folder, where the paths with ".." below would find it if they got out.
  await writeFile(join(folder, "secret.txt"), "secret");
  server = await startPageServer({ port: 0, pageFolder, key: KEY, theme: () => "system" });
  endAtLast(server.close);
  // Answers with the address it was handed, which shows whether the secret was taken out before.
  servePath("/pictures/", (request, response) => void response.end(request.url));
  // The server awaits `handlersReady` before it looks through the prefixes, and a path without a
  // page file gets that far, most of the 404s below included.
  allHandlersReady();
});

/** Unlike `fetch` this sends path and headers as they are. */
async function ask(path: string, headers: OutgoingHttpHeaders = {}) {
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const { port } = server;
    get({ host: "127.0.0.1", port, path, headers }, resolve).on("error", reject);
  });
  return { status: response.statusCode, headers: response.headers, body: await text(response) };
}

test("the page comes with the stored theme and is never kept, its assets are for good", async () => {
  const page = await ask("/");
  expect(page.body).toContain('<html data-theme="system">');
  expect(page.headers["cache-control"]).toBe("no-store");
  const policy = page.headers["content-security-policy"];
  expect(policy).toContain("default-src 'self'");
  // The hash covers just the text between the script's tags, and stands before 'self' because it
  // is put in right behind "script-src".
  expect(policy).toContain(
    `script-src 'sha256-${createHash("sha256").update("{}").digest("base64")}' 'self'`,
  );
  expect(page.headers["cross-origin-opener-policy"]).toBe("same-origin");
  const script = await ask("/assets/main-1a2b.js");
  expect(script.headers["content-type"]).toContain("text/javascript");
  expect(script.headers["cache-control"]).toContain("immutable");
});

// Each fails in its own way: "//" is no valid address, parsing drops the plain "..", "%2f" becomes
// a slash only when decoded and then leads out of the folder, "/%" can't be decoded, "/assets" is
// a folder, and the last doesn't exist.
test.each(["//", "/../secret.txt", "/..%2fsecret.txt", "/%", "/assets", "/assets/none.js"])(
  "%s is no part of the page",
  async (path) => {
    expect((await ask(path)).status).toBe(404);
  },
);

interface Visitor {
  key?: string;
  origin?: string;
  host?: string;
}

function openSocket(visitor: Visitor = {}): WebSocket {
  const { key = KEY, origin = server.origin, host = new URL(server.origin).host } = visitor;
  // A browser's WebSocket can't set headers of its own, so the key travels among the offered
  // protocols. The server picks `WIRE_PROTOCOL`, and so doesn't send the key back.
  const protocols = [WIRE_PROTOCOL, keyProtocol(key)];
  const address = server.origin.replace("http", "ws");
  return new WebSocket(address, protocols, { origin, headers: { host } });
}

test.each([
  ["the program's own page", {}, "open"],
  ["a page with a wrong key", { key: "guess" }, "refused"],
  ["a page from elsewhere", { origin: "http://example.com" }, "refused"],
  ["a page under a name that leads to this machine", { host: "example.com" }, "refused"],
])("a socket of %s is %s", async (_name, visitor, outcome) => {
  const socket = openSocket(visitor);
  const opened = new Promise((resolve) => {
    socket.on("open", () => resolve("open"));
    // A 403 in place of the upgrade arrives here as an error. Without a listener it would be
    // thrown.
    socket.on("error", () => resolve("refused"));
  });
  expect(await opened).toBe(outcome);
  socket.terminate();
});

test("what others serve is for a page with an open socket alone", async () => {
  const setCookie = await new Promise<string>((resolve) => {
    const socket = openSocket();
    // The cookie comes with the answer to the upgrade, before "open".
    socket.on("upgrade", ({ headers }) => resolve(`${headers["set-cookie"]}`));
    socket.on("open", () => socket.close());
  });
  expect(setCookie).toMatch(/; HttpOnly; SameSite=Strict$/);
  expect(setCookie).not.toContain(KEY);

  const [cookie = ""] = setCookie.split("; ");
  const address = (name: string) => withSecret(`/pictures/${name}`, KEY);
  // The cookie must be found among others, and the path must reach the handler still encoded.
  const picture = await ask(address("a%20b.png"), { cookie: `other=1; ${cookie}` });
  expect(picture.body).toBe("/pictures/a%20b.png");
  // The address is right each time: the first two fail for their cookie, the last two earlier, for
  // their origin or host.
  const refused: OutgoingHttpHeaders[] = [
    {},
    { cookie: `${cookie}x` },
    { cookie, origin: "http://example.com" },
    { cookie, host: "example.com" },
  ];
  for (const headers of refused) expect((await ask(address("a.png"), headers)).status).toBe(403);
  // The servers at other ports see the cookie, too.
  expect((await ask("/pictures/a.png", { cookie })).status).toBe(403);
  expect((await ask("/", { host: "example.com" })).status).toBe(403);
});

test("tells who asks for it that it knows the key", async () => {
  // The whole path is signed, prefix included. Whoever asks can work out the same HMAC and
  // compare, without sending the key.
  const question = `${PROOF_PREFIX}a-random-word`;
  const proof = createHmac("sha256", KEY).update(question).digest("hex");
  expect(await ask(question)).toMatchObject({ status: 200, body: proof });
});

// Coming from elsewhere, only "/" opened as a document gets through; "none" counts as the page's
// own.
test.each([
  ["a frame of another page", "/", "cross-site", "iframe", 403],
  ["a script of a page at another port", "/assets/main-1a2b.js", "same-site", "script", 403],
  ["a link to a file of the page", "/assets/main-1a2b.js", "cross-site", "document", 403],
  ["a link to the page", "/", "cross-site", "document", 200],
  ["the page itself", "/assets/main-1a2b.js", "same-origin", "script", 200],
  ["an address that was typed", "/", "none", "document", 200],
])("a request of %s is answered so", async (_name, path, site, destination, status) => {
  const headers = { "sec-fetch-site": site, "sec-fetch-dest": destination };
  const answer = await ask(path, headers);
  expect(answer.status).toBe(status);
  expect(answer.headers["content-security-policy"]).toContain("frame-ancestors 'self'");
});
