/*
 * Connects three kinds of server to the shared chat-completions code: OpenAI itself, an endpoint
 * that the person names, and the model server on this machine. For the first two, a turn reads the
 * chosen key and model, then hands them with a base URL to `runOpenAiCompatTurn`; the local one
 * makes sure that its server runs and sends no key. Key tests and model lists share one request
 * for "/models", which fails loudly in a test and yields an empty list otherwise. Paths are
 * appended to the base URL, so it must carry its version and no slash at its end.
 */
import { AI_HOSTS } from "../../../shared/ai/hosts";
import { ensureLlamaServerRunning, explainServerEnd } from "../../llama/server";
import type { ProviderAdapter, ResolvedCredential } from "../turn";
import { bearer, runOpenAiCompatTurn } from "./chat-completions";
import { readChoices } from "./choices";
import { textOf } from "./fields";
import { describeModel, modelsIn, requestModels, testKey } from "./model-lists";
import { FailedResponse } from "./requests";
import { untilAborted } from "./retry";

const OPENAI_BASE_URL = `https://${AI_HOSTS.openai}`;

/** In the names of models that only draw, speak, listen or sort. All others may answer. */
const OTHER_WORK_RE =
  /image|dall-e|sora|video|audio|realtime|speech|voice|tts|whisper|transcribe|embed|moderation/i;

export const openAiAdapter: ProviderAdapter = {
  id: "openai",
  authType: "api-key",
  async runTurn(input, context) {
    const missing = {
      key: "No OpenAI key configured. Add one in Settings → AI → OpenAI.",
      model:
        "No default OpenAI model selected. Open Settings → AI → OpenAI and pick one (e.g. `gpt-4o-mini`).",
    };
    const { credential, model } = await readChoices("openai", missing, context.signal);
    const options = { baseUrl: `${OPENAI_BASE_URL}/v1`, apiKey: credential.secret, model };
    return runOpenAiCompatTurn(input, context, options);
  },
  validateCredential: ({ secret }) => testKey(() => fetchOpenAiModels(secret)),
  async listModels({ secret }) {
    // A failed request becomes `null`, in which `modelsIn` finds no entries, so the list is empty
    // instead of an error. `validateCredential` keeps the failure, since `testKey` needs its
    // message.
    const answer = await fetchOpenAiModels(secret).catch(() => null);
    return modelsIn(answer)
      .filter(({ id }) => !OTHER_WORK_RE.test(id))
      .sort((a, b) => Number(b.created) - Number(a.created)) // the newest first
      .map(({ id }) => ({ id, label: id }));
  },
};

/** Any endpoint that the person names. */
export const openAiCompatAdapter: ProviderAdapter = {
  id: "openai-compat",
  authType: "api-key",
  async runTurn(input, context) {
    const missing = {
      key: "No API key configured for OpenAI-compatible. Add one in Settings → AI.",
      model:
        "No default model selected for OpenAI-compatible. Open Settings → AI and pick one (e.g. `gpt-4o-mini` for OpenAI direct, `anthropic/claude-sonnet-4-6` for OpenRouter).",
    };
    const { credential, model } = await readChoices("openai-compat", missing, context.signal);
    const options = { baseUrl: resolveBaseUrl(credential), apiKey: credential.secret, model };
    return runOpenAiCompatTurn(input, context, options);
  },
  validateCredential: (credential) => testKey(() => fetchEndpointModels(credential)),
  async listModels(credential) {
    const answer = await fetchEndpointModels(credential).catch(() => null);
    return modelsIn(answer).map(({ id, display_name, name, context_length }) =>
      describeModel(id, textOf(display_name) || textOf(name), context_length),
    );
  },
};

/** The model server on this machine, which is started when it is needed. */
export const llamaAdapter: ProviderAdapter = {
  id: "llama",
  authType: "none",
  async runTurn(input, context) {
    const { baseUrl } = await untilAborted(ensureLlamaServerRunning(), context.signal);
    // `isLocal` also fits the history to chat templates, lifts the time limits on the answer and
    // returns a cut reply without asking again for more room.
    const options = { baseUrl: `${baseUrl}/v1`, model: "local", isLocal: true };
    return runOpenAiCompatTurn(input, context, options).catch(async (failure) => {
      // A server that answered with an error status is still there, so its own message stands;
      // only a lost connection is worth explaining by the server's end.
      const hasAnswered = failure instanceof FailedResponse;
      if (hasAnswered || context.signal.aborted) throw failure;
      // Its address and what became of the connection would tell the person nothing.
      const end = await explainServerEnd(baseUrl);
      throw end === null ? failure : new Error(end, { cause: failure });
    });
  },
};

function fetchOpenAiModels(key: string): Promise<unknown> {
  return fetchModelsList(`${OPENAI_BASE_URL}/v1`, key, "openai");
}

/**
 * Must stay `async`: `resolveBaseUrl` throws at once when the URL is empty, and only as a rejected
 * promise does that reach the `catch` in `listModels`.
 */
async function fetchEndpointModels(credential: ResolvedCredential): Promise<unknown> {
  return fetchModelsList(resolveBaseUrl(credential), credential.secret, "provider");
}

/**
 * The key goes along twice: in the header, and by itself so that it can be cut out of a failure's
 * text.
 */
function fetchModelsList(baseUrl: string, key: string, who: string): Promise<unknown> {
  return requestModels({ url: `${baseUrl}/models`, headers: bearer(key), key, who });
}

function resolveBaseUrl({ baseUrl }: ResolvedCredential): string {
  if (baseUrl) return normalizeBaseUrl(baseUrl);
  throw new Error(
    `API endpoint URL is empty. Set the OpenAI-compatible base URL in Settings → AI (e.g. \`${OPENAI_BASE_URL}/v1\` or \`https://${AI_HOSTS.openRouter}/api/v1\`) and try again.`,
  );
}

/** People write an endpoint with and without its version. Google has "/v1beta/openai", Z.ai "/api/paas/v4". */
function normalizeBaseUrl(url: string): string {
  const address = url.trim().replace(/\/+$/, "");
  return /[^/]\/v\d\w*(\/|$)/.test(address) ? address : `${address}/v1`;
}
