import { expect, test } from "vitest";
import { ProviderRegistry, providerRegistry } from "../turn";
import { registerProviders } from "./all";
import { anthropicAdapter } from "./anthropic";

test("knows the four providers, each once", () => {
  registerProviders();
  const ids = providerRegistry.list().map(({ id }) => id);
  expect(ids).toEqual(["llama", "openai", "openai-compat", "anthropic"]);
  expect(registerProviders).toThrow("provider already registered: llama");
});

test("gives up, replaces and misses a provider", () => {
  const registry = new ProviderRegistry();
  const other = { ...anthropicAdapter };
  registry.register(anthropicAdapter);
  registry.replace(other);
  expect(registry.get("anthropic")).toBe(other);
  registry.unregister("anthropic");
  expect(registry.has("anthropic")).toBe(false);
  expect(() => registry.get("anthropic")).toThrow("unknown ai provider: anthropic");
});
