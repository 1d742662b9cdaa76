/*
 * Answers the window's requests about API keys. Listing, adding and removing go to the
 * credentials, while tests and model lists go to the provider's adapter with the key that
 * `credentials.resolve` finds. Adding, testing and listing models first ask for the adapter, so a
 * provider that is unknown or takes no keys is turned away before a key is looked up. Adding
 * passes that refusal on to the caller, a test returns it as its result, and a model list comes
 * back empty.
 */
import type { CredentialTestResult, ProviderModelInfo } from "../../shared/ai/keys";
import { createIpcHandler } from "../frame/ipc";
import * as credentials from "./credentials";
import { type ProviderAdapter, providerRegistry } from "./turn";

export function registerAiKeysHandlers(): void {
  createIpcHandler("ai-keys:list", (_sender, provider) => credentials.list(provider));
  createIpcHandler("ai-keys:add", (_sender, provider, label, key) => {
    requireApiKeyProvider(provider);
    return credentials.add(provider, label, key);
  });
  createIpcHandler("ai-keys:remove", (_sender, provider, id) => credentials.remove(provider, id));
  createIpcHandler("ai-keys:test", (_sender, provider, id) => testKey(provider, id));
  createIpcHandler("ai-keys:keychain-available", credentials.isKeychainAvailable);
  createIpcHandler("ai-keys:list-models", (_sender, provider, id) => listModels(provider, id));
}

async function testKey(provider: string, id: string): Promise<CredentialTestResult> {
  try {
    const { validateCredential } = requireApiKeyProvider(provider);
    if (!validateCredential) throw new Error("Provider does not support validation.");
    const credential = await credentials.resolve(provider, id);
    if (!credential) throw new Error("Credential not found or keychain unavailable.");
    // Awaited inside the `try`, or a rejection would get past the `catch` and fail the request.
    return await validateCredential(credential);
  } catch (failure) {
    return { ok: false, error: (failure as Error).message };
  }
}

async function listModels(provider: string, id: string): Promise<ProviderModelInfo[]> {
  try {
    // Within this block the name means the adapter's own method, so the call below doesn't come
    // back to this function.
    const { listModels } = requireApiKeyProvider(provider);
    const credential = await credentials.resolve(provider, id);
    return credential && listModels ? await listModels(credential) : [];
  } catch {
    return [];
  }
}

function requireApiKeyProvider(provider: string): ProviderAdapter {
  const adapter = providerRegistry.get(provider);
  if (adapter.authType === "none") {
    throw new Error(
      `Provider "${provider}" does not accept API keys (authType: ${adapter.authType}).`,
    );
  }
  return adapter;
}
