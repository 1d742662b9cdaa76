import type { AppSettings } from "../../../shared/settings";
import { readSettingsFromDisk } from "../../settings/store";
import * as credentials from "../credentials";
import type { ResolvedCredential } from "../turn";
import { untilAborted } from "./retry";

interface Choices {
  credential: ResolvedCredential;
  model: string;
}

/**
 * The key and the model that the person has chosen for a provider. Fails with the given texts where
 * there is none. A locked keychain may be asking for its password meanwhile.
 */
export async function readChoices(
  provider: string,
  missing: { key: string; model: string },
  signal: AbortSignal,
): Promise<Choices> {
  const credential = await untilAborted(credentials.resolve(provider), signal);
  if (!credential) throw new Error(missing.key);
  const model = chosenModel(await readSettingsFromDisk(), provider);
  if (model === "") throw new Error(missing.model);
  return { credential, model };
}

function chosenModel({ ai }: AppSettings, provider: string): string {
  return ai.defaultModel?.trim() || ai.providers[provider]?.defaultModel?.trim() || "";
}
