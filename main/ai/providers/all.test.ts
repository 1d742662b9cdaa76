/*
 * Checks that the providers registered at the start are those the window offers plus the offline
 * one, and that a registry can replace and forget an adapter.
 */
import { expect, test } from "vitest";
import { REMOTE_PROVIDER_IDS } from "../../../shared/ai/providers";
import { ProviderRegistry, providerRegistry } from "../turn";
import { registerProviders } from "./all";
import { anthropicAdapter } from "./anthropic";

test("knows the offline AI and each provider that the window offers, once", () => {
  registerProviders();
  const ids = providerRegistry.list().map(({ id }) => id);
  expect(ids.sort()).toEqual(["llama", ...REMOTE_PROVIDER_IDS].sort());
  // The second round stops at `llama`, the first adapter in the list.
  expect(registerProviders).toThrow("provider already registered: llama");
});

test("gives up, replaces and misses a provider", () => {
  const registry = new ProviderRegistry();
  // Equal in content but another object, so `toBe` can tell which of the two the registry holds.
  const other = { ...anthropicAdapter };
  registry.register(anthropicAdapter);
  registry.replace(other);
  expect(registry.get("anthropic")).toBe(other);
  registry.unregister("anthropic");
  expect(registry.has("anthropic")).toBe(false);
  expect(() => registry.get("anthropic")).toThrow("unknown ai provider: anthropic");
});
