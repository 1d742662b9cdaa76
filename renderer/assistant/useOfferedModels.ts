import { useCallback, useEffect, useState } from "react";
import type { ProviderModelInfo } from "../../shared/ai/keys";
import { REMOTE_PROVIDER_IDS } from "../../shared/ai/providers";
import { api } from "../api";
import { currentSettings } from "../stores/settings";
import type { OfferedModels } from "./models";

/** What the services with a key say that they have. All are asked whenever the list of models opens. */
export function useOfferedModels(isListOpen: boolean) {
  const [offeredModels, setOfferedModels] = useState<OfferedModels>({});
  const askForModels = useCallback(
    async (provider: string): Promise<readonly ProviderModelInfo[]> => {
      const [key] = currentSettings().ai.providers[provider]?.credentials ?? [];
      const offered = key ? await api.aiKeys.listModels(provider, key.id).catch(() => []) : [];
      setOfferedModels((known) => ({ ...known, [provider]: offered }));
      return offered;
    },
    [],
  );
  useEffect(() => {
    if (isListOpen) for (const provider of REMOTE_PROVIDER_IDS) void askForModels(provider);
  }, [isListOpen, askForModels]);
  return { offeredModels, askForModels };
}
