import { randomUUID } from "node:crypto";
import type { AppSettings, CredentialRef, ProviderSettings } from "../../shared/settings";
import { readSettingsFromDisk, updateSettings } from "../settings/store";
import { Keychain, KeychainUnavailableError } from "./keychain";
import type { ResolvedCredential } from "./turn";

/*
 * The keys of the remote providers. The keychain holds the keys themselves, the settings who they
 * belong to and what the person calls them.
 */

const keychain = new Keychain(
  "QuillmarshAi",
  "[ai/credential-keychain] AI credential management is disabled until the keychain can be opened:",
);

/** Stores a key and lists it last. */
export async function add(provider: string, label: string, key: string): Promise<CredentialRef> {
  const secret = sanitizeApiKey(key);
  if (secret === "") throw new Error("Cannot add an empty credential.");
  const added = { id: randomUUID(), label: label.trim() || "Untitled key", addedAt: Date.now() };
  // The keychain comes first, so every key that is listed can be used.
  await keychain.setSecret(accountOf(provider, added.id), secret);
  await updateSettings((settings) => {
    getOrCreateProviderEntry(settings, provider).credentials.push(added);
  });
  return added;
}

/** Removes a key from the list, also where the keychain can't be opened. */
export async function remove(provider: string, id: string): Promise<void> {
  await keychain.deleteSecret(accountOf(provider, id)).catch((failure) => {
    console.warn(`[ai] the key ${id} is no longer listed, but still in the keychain:`, failure);
  });
  await updateSettings(({ ai }) => {
    const entry = ai.providers[provider];
    if (entry) entry.credentials = entry.credentials.filter((credential) => credential.id !== id);
  });
}

export async function list(provider: string): Promise<CredentialRef[]> {
  const { ai } = await readSettingsFromDisk();
  return ai.providers[provider]?.credentials ?? [];
}

/**
 * The key with this id, or else the provider's first. `null` when there is none to be had. Fails when the
 * keychain doesn't hand it over, as after the person has said no.
 */
export async function resolve(
  provider: string,
  preferredId?: string,
): Promise<ResolvedCredential | null> {
  const { ai } = await readSettingsFromDisk();
  const { credentials = [], baseUrl } = ai.providers[provider] ?? {};
  const chosen = credentials.find(({ id }) => id === preferredId) ?? credentials[0];
  if (!chosen) return null;
  const stored = await keychain.getSecret(accountOf(provider, chosen.id)).catch((cause) => {
    if (cause instanceof KeychainUnavailableError) return null;
    const advice = "Try again, and allow it when your system asks.";
    throw new Error(`The keychain didn't hand over the API key "${chosen.label}". ${advice}`, {
      cause,
    });
  });
  if (stored === null) return null;
  return { id: chosen.id, secret: sanitizeApiKey(stored), baseUrl };
}

export function isKeychainAvailable(): Promise<boolean> {
  return keychain.check().then(
    () => true,
    () => false,
  );
}

/** Leaves out what no key holds, and what easily comes along when one is pasted. */
function sanitizeApiKey(key: unknown): string {
  return typeof key === "string" ? key.replace(/[^!-~]/g, "") : "";
}

function accountOf(provider: string, id: string): string {
  return `${provider}:${id}`;
}

function getOrCreateProviderEntry({ ai }: AppSettings, provider: string): ProviderSettings {
  ai.providers[provider] ??= { enabled: true, credentials: [] };
  return ai.providers[provider];
}
