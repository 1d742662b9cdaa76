import { providerRegistry } from "../turn";
import { anthropicAdapter } from "./anthropic";
import { llamaAdapter, openAiAdapter, openAiCompatAdapter } from "./openai";

/** Makes the providers known, in the order in which they are listed. */
export function registerProviders(): void {
  for (const adapter of [llamaAdapter, openAiAdapter, openAiCompatAdapter, anthropicAdapter]) {
    providerRegistry.register(adapter);
  }
}
