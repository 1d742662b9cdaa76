import type { CredentialTestResult, ProviderModelInfo } from "../../../shared/ai/keys";
import { fieldsOf, findFailureText, listOf, parseFailure, textOf } from "./fields";
import { askProvider, readFailure } from "./requests";

interface ModelListRequest {
  url: string;
  headers: Record<string, string>;
  key: string;
  /** Names the provider in a failure. */
  who: string;
}

/** Asks for the models that a key may use, and gives the answer as it came. */
export async function requestModels({
  url,
  headers,
  key,
  who,
}: ModelListRequest): Promise<unknown> {
  const response = await askProvider(url, { headers });
  if (!response.ok) {
    throw new Error(describeRefusal(who, response.status, await readFailure(response, key)));
  }
  return response.json().catch(() => {
    throw new Error(`${who} sent no list of models. Check the endpoint URL in Settings → AI.`);
  });
}

/** With what the provider says about it; what isn't written for people is shown as it came. */
export function describeRefusal(who: string, status: number, body: string): string {
  const said = findFailureText(parseFailure(body)) || body;
  return `${who} returned ${status}${said && `: ${said.slice(0, 200)}`}`;
}

/** The entries of a list that have an id. */
export function modelsIn(answer: unknown): (Record<string, unknown> & { id: string })[] {
  return listOf(fieldsOf(answer).data ?? answer).flatMap((entry) => {
    const fields = fieldsOf(entry);
    const id = textOf(fields.id);
    return id === "" ? [] : [{ ...fields, id }];
  });
}

export function describeModel(
  id: string,
  label: string,
  contextWindow: unknown,
): ProviderModelInfo {
  const model = { id, label: label || id };
  return typeof contextWindow === "number" ? { ...model, contextWindow } : model;
}

/** Tests a key with a request that costs nothing: the list of models. */
export async function testKey(listModels: () => Promise<unknown>): Promise<CredentialTestResult> {
  try {
    await listModels();
    return { ok: true };
  } catch (failure) {
    const { message } = failure as Error;
    if (!/\b401\b/.test(message)) return { ok: false, error: message };
    return { ok: false, error: "The API key was rejected (401). Double-check it and try again." };
  }
}
