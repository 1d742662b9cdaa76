/*
 * Runs the chat server in fresh temporary folders and checks its life from the first request to
 * its end, along with the devices, context sizes and arguments it gets. The shared tests run
 * against a small Node program and against the built engine, and are skipped where one can't be
 * had. `beforeEach` lays out the folders and two models, which the tests then start, swap or
 * delete. The server's state lives in the imported modules, so a stop is registered before the
 * test itself begins.
 */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { LlamaServerEvent } from "../../shared/llama";
import { writeChatModel } from "../../test/harness/chat-model";
import { endAfterwards } from "../../test/harness/endings";
import {
  canStandIn,
  installBuiltEngine,
  installStandIn,
  isEngineBuilt,
  NOT_BUILT,
} from "../../test/harness/engines";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { getDeviceState } from "./devices";
import { buildLlamaServerArgs, resolveLlamaContextSize } from "./launching";
import { endLeftServer } from "./left-server";
import { deleteModel, setActiveModel } from "./model-changes";
import { type ResolvedLlamaModel, resolveLlamaModel } from "./models";
import {
  currentServerState,
  ensureLlamaServerRunning,
  explainServerEnd,
  isAnswering,
  stopServer,
} from "./server";

// With `spy` the real functions still run while their calls are recorded, and `logs` reads those
// records.
vi.mock("../frame/windows", { spy: true });

const SENTENCE = "The Lord is my shepherd ; I shall not want .";
const isBuilt = await isEngineBuilt("llama");

let modelsFolder: string;
let resources: string;

beforeEach(async () => {
  const userData = await makeTemporaryFolder();
  resources = await makeTemporaryFolder();
  setAppFolders({ userData, documents: userData, resources });
  modelsFolder = join(userData, "llama-models");
  await mkdir(modelsFolder);
  // Gemma gets no file here, so a test can ask for it as a missing model or write a broken file in
  // its place.
  for (const name of ["Llama-3.2-3B-Instruct", "Phi-3.5-mini-instruct"]) {
    writeChatModel(join(modelsFolder, `${name}-Q4_K_M.gguf`), SENTENCE);
  }
  vi.stubEnv("LLAMA_ARG_THREADS", "1");
  // Forgets the calls of earlier tests, or `logs` would return their lines too.
  vi.mocked(broadcast).mockClear();
  endAfterwards(stopServer);
});
afterEach(() => vi.unstubAllEnvs());

const logs = () =>
  vi.mocked(broadcast).mock.calls.flatMap(([, payload]) => {
    const event = payload as LlamaServerEvent;
    // An empty array makes `flatMap` leave out events of other kinds.
    return event.kind === "log" ? event.line : [];
  });

/** Answers as the real one does, without a model's work. */
function chatServer(): void {
  // It requires what it needs and takes nothing from the module around it, because it runs as a
  // program of its own, with its own `process.argv`.
  const { createServer } = require("node:http");
  if (process.argv.includes("--list-devices")) {
    console.log("Available devices:\n  CUDA0: a card");
    return;
  }
  const port = Number(process.argv[process.argv.indexOf("--port") + 1]);
  console.error(`listening with ${process.argv.slice(2).join(" ")}`);
  // The reply is the same whatever the question, and has just the part that the test matches.
  const reply = {
    choices: [{ message: { tool_calls: [{ function: { name: "search_notes" } }] } }],
  };
  // For the first 200 ms it answers 503, like a server still loading its model: a request after 50
  // ms is turned away, one after 550 ms gets 200.
  const loadedAt = Date.now() + 200;
  createServer((request: { url: string }, response: import("node:http").ServerResponse) => {
    response.statusCode = Date.now() < loadedAt ? 503 : 200;
    response.end(request.url === "/v1/chat/completions" ? JSON.stringify(reply) : "{}");
  }).listen(port, "127.0.0.1");
}

async function chat(baseUrl: string): Promise<unknown> {
  const parameters = { type: "object", properties: { query: { type: "string" } } };
  const tools = [{ type: "function", function: { name: "search_notes", parameters } }];
  const messages = [{ role: "user", content: "Where do I write of grace?" }];
  const response = await fetch(`${baseUrl}/v1/chat/completions`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ model: "local", messages, tools }),
  });
  return response.json();
}

describe.each([
  { kind: "a stand-in", install: () => installStandIn(resources, "llama", chatServer) },
  { kind: "the real server", install: () => installBuiltEngine(resources, "llama") },
])("with $kind", ({ kind, install }) => {
  beforeEach(({ skip }) => skip(kind === "a stand-in" ? !canStandIn : !isBuilt, NOT_BUILT));

  test("a model answers, another takes its place, and a deleted one goes", async () => {
    await install();
    const first = await ensureLlamaServerRunning();
    expect(first.modelId).toBe("llama-3.2-3b");
    const call = { function: { name: "search_notes" } };
    expect(await chat(first.baseUrl)).toMatchObject({
      choices: [{ message: { tool_calls: [call] } }],
    });
    // The same address shows that the running server was used again, as a new start would ask for
    // a free port afresh.
    expect(await ensureLlamaServerRunning()).toEqual(first);

    await setActiveModel("phi-3.5-mini");
    // Changing the model stops the old server but starts no other; that waits for the next
    // `ensureLlamaServerRunning`.
    expect(currentServerState()).toEqual({ kind: "stopped" });
    await expect(fetch(first.baseUrl)).rejects.toThrow();
    expect(await explainServerEnd(first.baseUrl)).toContain("was stopped");
    const second = await ensureLlamaServerRunning();
    expect(second.modelId).toBe("phi-3.5-mini");

    await deleteModel("phi-3.5-mini");
    await expect(fetch(second.baseUrl)).rejects.toThrow();
    // With the active model gone, the other installed one is used.
    expect((await ensureLlamaServerRunning()).modelId).toBe("llama-3.2-3b");
  });

  test("tells what it can compute on", async () => {
    await install();
    const state = await getDeviceState();
    expect(state.error).toBeUndefined();
    if (kind === "a stand-in") {
      expect(state).toMatchObject({ devices: ["CUDA0: a card"], activeBackend: "CUDA" });
    }
  });
});

test("a server that a crash has left behind is ended, and nothing else", async ({ skip }) => {
  skip(process.platform === "win32", "the system ends it there");
  await installStandIn(resources, "llama", chatServer);
  const { baseUrl } = await ensureLlamaServerRunning();
  const path = join(modelsFolder, "../llama-server.json");
  // The true record is kept in memory, since the changed copies overwrite the file and the last
  // step has to put it back.
  const record = JSON.parse(await readFile(path, "utf8"));

  // Its number has gone over to another program, or its options have.
  await writeFile(path, JSON.stringify({ ...record, pid: process.pid }));
  // The record now names the process of the test itself: if the number alone were enough, this
  // call would end the test run.
  await endLeftServer();
  // Now the number is right and the options differ, which must spare the server as well.
  await writeFile(path, JSON.stringify({ ...record, options: "--port 1" }));
  await endLeftServer();
  expect((await fetch(baseUrl)).ok).toBe(true);

  await writeFile(path, JSON.stringify(record));
  await endLeftServer();
  expect(await explainServerEnd(baseUrl)).toContain("killed by");
  // The end came from outside and not through `stopServer`, so the state is a crash and not
  // "stopped".
  expect(currentServerState().kind).toBe("crashed");
  await endLeftServer(); // there is no record any more
});

test("a server that is too busy to say so at once counts as busy", async () => {
  const server = createServer(async (_request, response) => {
    await sleep(2500);
    // The late reply says busy too, so the result is true whether `isAnswering` waits the 2.5
    // seconds or gives up sooner.
    response.end('[{ "id": 0, "is_processing": true }]');
  });
  // Port 0 lets the system pick a free one, so the number can be read only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  endAfterwards(() => server.close());
  const { port } = server.address() as AddressInfo;
  expect(await isAnswering(`http://127.0.0.1:${port}`)).toBe(true);
});

test("no web page can read what the model answers", async ({ skip }) => {
  skip(!isBuilt, NOT_BUILT);
  await installBuiltEngine(resources, "llama");
  const { baseUrl } = await ensureLlamaServerRunning();
  const allowed = async (origin: string) => {
    // Node's `fetch` doesn't apply the browser's rule on other origins, so the test looks at the
    // header itself: without it, a browser keeps the answer from a page of another origin.
    const { headers } = await fetch(`${baseUrl}/health`, { headers: { origin } });
    return headers.get("access-control-allow-origin");
  };
  expect(await allowed("https://stranger.example")).toBeNull();
});

test("a file that is no model, or only its beginning, is called damaged", async ({ skip }) => {
  skip(!isBuilt, NOT_BUILT);
  await installBuiltEngine(resources, "llama");
  // A wrong beginning, an empty file, and the format's first four bytes with nothing after them.
  for (const content of ["no model", "", "GGUF"]) {
    await writeFile(join(modelsFolder, "gemma-2-2b-it-Q4_K_M.gguf"), content);
    const start = ensureLlamaServerRunning("gemma-2-2b");
    await expect(start, content).rejects.toThrow("The model file is damaged.");
  }
  // Damage ends the start at the first profile, because another profile would read the same file.
  // A line with "retrying" would mean that a second one was tried.
  expect(logs()).not.toContainEqual(expect.stringContaining("retrying"));
});

test.runIf(canStandIn)("says what is missing", async () => {
  // This has to come before `installStandIn`, which supplies the engine whose absence is checked
  // here.
  if (process.platform === "linux") {
    const reason =
      "Offline AI is not yet bundled for Linux. Store a provider's key, or build the engine once with “npm run engines”.";
    await expect(ensureLlamaServerRunning()).rejects.toThrow(reason);
    // The devices are asked for without a failure: the same reason comes back in `error`, beside
    // an empty list.
    expect(await getDeviceState()).toEqual({
      devices: [],
      gpuLikelyAvailable: false,
      error: reason,
    });
  }
  await installStandIn(resources, "llama", chatServer);
  await expect(ensureLlamaServerRunning("gemma-2-2b")).rejects.toThrow(
    "model not installed: gemma-2-2b",
  );
  // The folder itself goes, not just its files, so a missing folder must count as having no
  // models.
  await rm(modelsFolder, { recursive: true });
  await expect(ensureLlamaServerRunning()).rejects.toThrow(
    "No offline model installed. Open Settings → AI to download one.",
  );
});

// With nothing wanted, the size is 32,768. Otherwise 999.7 is raised to 1024, 200,000 is cut to
// the model's limit of 131,072 or 8192, and 4096.9 loses its fraction.
test.each([
  ["llama-3.2-3b", undefined, 32_768],
  ["llama-3.2-3b", 999.7, 1024],
  ["llama-3.2-3b", 200_000, 131_072],
  ["gemma-2-2b", 200_000, 8192],
  ["gemma-2-2b", 4096.9, 4096],
])("%s with a context of %s gets %i tokens", (id, wanted, size) => {
  const model = resolveLlamaModel(id, []) as ResolvedLlamaModel;
  // Wanted sizes are kept by model id, and an empty object stands for a person who has chosen
  // none.
  expect(resolveLlamaContextSize(model, wanted === undefined ? {} : { [id]: wanted })).toBe(size);
});

test("the server listens on this machine only, on the CPU alone if need be", () => {
  const options = { modelPath: "/m.gguf", port: 8080, contextSize: 1024 };
  const line = buildLlamaServerArgs({ ...options, profile: "cpu-fallback" }).join(" ");
  // The whole line is compared, so a flag that is added, dropped or moved fails here, and so does
  // an address other than the loopback one.
  expect(line).toBe(
    "-m /m.gguf --host 127.0.0.1 --port 8080 -c 1024 --device none --gpu-layers 0 --no-kv-offload --no-op-offload --fit off --flash-attn off --no-webui --jinja",
  );
});
