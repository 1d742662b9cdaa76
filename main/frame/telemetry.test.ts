/*
 * Tests the install id and the ping with a temporary folder and a server on this machine. The app
 * folders point to a fresh folder before each test, so none finds the id of another. The server
 * notes each request before it answers, so even one that gets no answer is counted.
 */
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { endAfterwards } from "../../test/harness/endings";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "./folders";
import { readOrCreateInstallId, sendTelemetryPing } from "./telemetry";

const UPPER_CASE_ID = "0A1B2C3D-0000-4000-8000-00000000ABCD";

let idFile: string;
beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  idFile = join(folder, "install-id");
});
afterEach(() => vi.unstubAllEnvs());

// The last row has one sign too many, which the pattern refuses as it is anchored at both ends.
test.each([
  ["made when there is none", null, null],
  ["kept as it is", ` ${UPPER_CASE_ID}\n`, UPPER_CASE_ID],
  ["replaced when it is none", `${UPPER_CASE_ID}0`, null],
])("the id is %s", (_what, stored, kept) => {
  // Others may read this file. A new id written over it would keep that mode, so the check for
  // 0o600 below shows that the file was removed first.
  if (stored !== null) writeFileSync(idFile, stored, { mode: 0o644 });
  const id = readOrCreateInstallId();
  expect(id).toMatch(/^[\da-f-]{36}$/i);
  // A valid id comes back trimmed, but its file keeps the space and the line break.
  expect(readFileSync(idFile, "utf8")).toBe(kept ? stored : id);
  if (kept) expect(id).toBe(kept);
  else if (process.platform !== "win32") expect(statSync(idFile).mode & 0o777).toBe(0o600);
  expect(readOrCreateInstallId()).toBe(id);
});

/** A server that answers with the given status, or never. */
async function startServer(status: number | null) {
  const requests: { request: IncomingMessage; body: string }[] = [];
  const server = createServer(async (request, response) => {
    requests.push({ request, body: await text(request) });
    // Without a status the response stays open, and only the sender's own timeout ends the ping. A
    // 307 asks for the same POST at another address, so following it would make a second request.
    if (status) response.writeHead(status, { location: "/elsewhere" }).end();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  endAfterwards(async () => {
    // `close` alone would wait for connections that are still open.
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  return { requests, endpoint: `http://127.0.0.1:${port}/telemetry/ping` };
}

test.each([
  ["gets no answer", null],
  ["is refused", 500],
  ["is sent elsewhere", 307],
])(
  "the ping goes out once, and nobody hears that it %s",
  async (_what, status) => {
    const { requests, endpoint } = await startServer(status);
    const begunAt = Date.now();
    await sendTelemetryPing(endpoint);
    // The sender gives up after 4000 ms; the rest is room for a slow machine.
    expect(Date.now() - begunAt).toBeLessThan(6000);
    expect(requests).toHaveLength(1);
    const [{ request, body } = expect.fail()] = requests;
    expect([request.method, request.url]).toEqual(["POST", "/telemetry/ping"]);
    expect(request.headers["content-type"]).toBe("application/json");
    // The whole list is compared, so a field added to the ping fails here.
    expect(Object.keys(JSON.parse(body))).toEqual(["installId", "version", "platform", "arch"]);
  },
  15_000,
);

test("nothing is sent without an address, nor while developing", async () => {
  const { requests, endpoint } = await startServer(200);
  await sendTelemetryPing();
  vi.stubEnv("QUILLMARSH_DEV", "1");
  await sendTelemetryPing(endpoint);
  expect(requests).toEqual([]);
  // The ping returns before it asks for an id, so not even the file is made.
  expect(() => readFileSync(idFile)).toThrow("ENOENT");
});
