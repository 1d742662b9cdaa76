/*
 * Sends the key requests as the window would and checks the answers, the settings file and the
 * stored passwords. The keychain is held in memory and the providers are played by a local server,
 * so the path from request to adapter is the real one. Each test starts with a new settings folder
 * and no passwords, while providers and handlers are registered once.
 */
import { readFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { RequestName } from "../../shared/bridge-contract";
import { startAiProvider } from "../../test/harness/ai-provider";
import memoryKeychain, { passwords } from "../../test/harness/memory-keychain";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { allHandlersReady, answerRequest } from "../frame/ipc";
import { settingsPath, updateSettings } from "../settings/store";
import { registerAiKeysHandlers } from "./keys";
import { registerProviders } from "./providers/all";

// `keychain.ts` imports the package only when a password is first needed, and this replacement is
// what it then gets.
vi.mock("@napi-rs/keyring", () => import("../../test/harness/memory-keychain"));

// Done once for all tests, because registering a provider a second time throws.
registerProviders();
registerAiKeysHandlers();
allHandlersReady();

// The passwords live in one map shared by all tests, so a new folder alone would leave old ones
// behind.
beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  passwords.clear();
});

// biome-ignore lint/suspicious/noExplicitAny: each request has an answer of its own.
const ask = (name: RequestName, ...args: unknown[]): Promise<any> =>
  answerRequest({ send() {} }, name, args);
const add = (key: string, label = "Home") => ask("ai-keys:add", "openai-compat", label, key);

test("keeps a key in the keychain, and in the settings what it is called", async () => {
  expect(await ask("ai-keys:list", "openai-compat")).toEqual([]);
  // Blanks, the no-break space, the line break and the letter outside ASCII all drop out of the
  // key, which leaves `sk-123`. A label of blanks alone gets a name of its own.
  const added = await add(" sk-1\u00a02\n3é", "  ");
  expect(added).toEqual({
    id: expect.stringMatching(/^[\da-f-]{36}$/),
    label: "Untitled key",
    addedAt: expect.any(Number),
  });
  expect(Array.from(passwords)).toEqual([[`QuillmarshAi openai-compat:${added.id}`, "sk-123"]]);

  // Two keys are added at the same time, and both must survive: if each wrote the settings from
  // the same old state, one would be lost and the list would hold two instead of three.
  const [second] = await Promise.all([add("sk-4"), add("sk-5")]);
  const listed = await ask("ai-keys:list", "openai-compat");
  expect(listed).toHaveLength(3);
  const file = await readFile(settingsPath(), "utf8");
  expect(JSON.parse(file).ai.providers["openai-compat"]).toEqual({
    enabled: true,
    credentials: listed,
  });
  // The keys added here all begin with `sk-`, so this finds any of them that got into the file.
  expect(file).not.toContain("sk-");

  await ask("ai-keys:remove", "openai-compat", second.id);
  // An unknown id is no failure and removes nothing: of three keys, two are left in the settings
  // and in the keychain.
  await ask("ai-keys:remove", "openai-compat", "nobody's");
  expect(await ask("ai-keys:list", "openai-compat")).toHaveLength(2);
  expect(passwords.size).toBe(2);
});

// The empty key is refused below `credentials.add`; the other two are turned away by
// `requireApiKeyProvider` before that is called.
test.each([
  ["an empty key", "openai", " \n\u00a0", "Cannot add an empty credential."],
  [
    "one for the local server",
    "llama",
    "sk",
    'Provider "llama" does not accept API keys (authType: none).',
  ],
  ["one for nobody", "other", "sk", "unknown ai provider: other"],
])("refuses %s", async (_what, provider, key, message) => {
  await expect(ask("ai-keys:add", provider, "", key)).rejects.toThrow(message);
  expect(passwords.size).toBe(0);
});

test("tests a key, or the first when it has gone, and lists its models", async () => {
  const { address } = await startAiProvider({ key: "right", answer: () => [] });
  const missing = { ok: false, error: "Credential not found or keychain unavailable." };
  // No key is stored yet, so there is no first one to fall back on.
  expect(await ask("ai-keys:test", "openai-compat", "gone")).toEqual(missing);
  const right = await add("right");
  const wrong = await add("wrong");
  const noAddress = await ask("ai-keys:test", "openai-compat", right.id);
  expect(noAddress.error).toContain("API endpoint URL is empty.");
  // The missing address that the test above reports as an error gives only an empty list here.
  expect(await ask("ai-keys:list-models", "openai-compat", right.id)).toEqual([]);

  await updateSettings(({ ai }) => {
    // The blanks around the address and the slash at its end must not get into the request.
    Object.assign(ai.providers["openai-compat"] ?? {}, { baseUrl: ` ${address}/v1/ ` });
  });
  const test = (id: string) => ask("ai-keys:test", "openai-compat", id);
  expect(await test(right.id)).toEqual({ ok: true });
  // The id is unknown, so the first key is used, and that is the right one.
  expect(await test("gone")).toEqual({ ok: true });
  expect(await test(wrong.id)).toEqual({
    ok: false,
    error: "The API key was rejected (401). Double-check it and try again.",
  });
  // A model without a name of its own is labelled with its id, and one without a known size has no
  // `contextWindow`.
  expect(await ask("ai-keys:list-models", "openai-compat", right.id)).toEqual([
    { id: "gpt-shepherd", label: "Shepherd", contextWindow: 9000 },
    { id: "embedding-lamb", label: "embedding-lamb" },
  ]);
  expect(await ask("ai-keys:list-models", "openai-compat", wrong.id)).toEqual([]);
  expect(await ask("ai-keys:list-models", "llama", right.id)).toEqual([]);
  expect((await ask("ai-keys:test", "llama", right.id)).error).toContain("does not accept");
});

test("asks the keychain one thing at a time, and says when it keeps a key", async () => {
  const { id } = await add("sk", "Home");
  // Holds the `reject` of each question the keychain has been asked, so that the test decides when
  // it is answered.
  const answers: ((error: Error) => void)[] = [];
  const question = vi
    .spyOn(memoryKeychain.AsyncEntry.prototype, "getPassword")
    .mockImplementation(() => new Promise((_, reject) => answers.push(reject)));
  const tests = [
    ask("ai-keys:test", "openai-compat", id),
    ask("ai-keys:test", "openai-compat", id),
  ];
  // In the first round only one question may be open, though two tests are running; refusing it
  // lets the second through.
  for (const nth of [1, 2]) {
    await vi.waitFor(() => expect(answers).toHaveLength(nth));
    // Gives a question that is asked too early the time to show up, or the count would pass by
    // luck.
    await sleep(20);
    expect(answers).toHaveLength(nth);
    answers.at(-1)?.(new Error("User canceled the operation."));
  }
  const refusal = expect.stringContaining(`The keychain didn't hand over the API key "Home".`);
  // A refusal by the person comes back as a result with the key's label in it, and the request
  // itself doesn't fail.
  expect(await Promise.all(tests)).toEqual(
    [refusal, refusal].map((error) => ({ ok: false, error })),
  );
  question.mockRestore();
});

/** A stand-in for Anthropic and OpenAI, whose addresses are fixed. The person has a key for both. */
async function startServices(models?: string[]) {
  const service = await startAiProvider({
    key: "right",
    answer: () => [],
    ...(models && { models }),
  });
  // Taken before the spy is set, because the replacement would otherwise call itself without end.
  const realFetch = fetch;
  const send = vi.spyOn(globalThis, "fetch").mockImplementation((url, init) => {
    // Only the path and the query are kept, and the local server takes the place of the host.
    const { pathname, search } = new URL(String(url));
    return realFetch(service.address + pathname + search, init);
  });
  onTestFinished(() => void send.mockRestore());
  for (const provider of ["anthropic", "openai"]) await ask("ai-keys:add", provider, "", "right");
  return { ...service, send };
}

test("reads the lists of the other providers", async () => {
  const { questions, send } = await startServices();
  expect(await ask("ai-keys:list-models", "anthropic", "")).toEqual([
    { id: "gpt-shepherd", label: "Shepherd", contextWindow: 200_000 },
    { id: "embedding-lamb", label: "embedding-lamb" },
  ]);
  // The embedding model is missing here, though the server offers it, because OpenAI's list is
  // narrowed to models that can chat.
  expect(await ask("ai-keys:list-models", "openai", "")).toEqual([
    { id: "gpt-shepherd", label: "gpt-shepherd" },
  ]);
  // The spy records the addresses as the adapters gave them, before they are turned to the local
  // server.
  expect(send.mock.calls.map(([url]) => url)).toEqual([
    "https://api.anthropic.com/v1/models?limit=1000",
    "https://api.openai.com/v1/models",
  ]);
  expect(questions[0]?.headers["anthropic-version"]).toBe("2023-06-01");
});

test("lists all models that may answer, whatever they will be called", async () => {
  // These are 23 names, more than the twenty that Anthropic lists when no limit is given. Single
  // letters stand for names that nobody can foresee.
  const names = ["gpt-6", "o9-mini", "shepherd", ...Array.from("abcdefghijklmnopqrst")].sort();
  // Models for pictures, film, sound, embeddings and moderation, which OpenAI lists beside those
  // that chat.
  const others = [
    ...["gpt-image-2", "dall-e-3", "sora-2", "gpt-realtime", "gpt-4o-audio-preview", "tts-1-hd"],
    ...["whisper-1", "gpt-4o-transcribe", "text-embedding-3-small", "omni-moderation-latest"],
  ];
  await startServices([...others, ...names]);
  const list = async (provider: string) =>
    (await ask("ai-keys:list-models", provider, "")).map(({ id }: { id: string }) => id);
  expect(await list("openai")).toEqual(names.toReversed()); // the newest first
  // Anthropic's list is neither narrowed nor turned round.
  expect(await list("anthropic")).toEqual([...others, ...names]);
});
