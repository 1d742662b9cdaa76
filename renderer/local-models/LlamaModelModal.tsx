import { useMemo, useState } from "react";
import { isCustomLlamaModelId, LLAMA_MODELS } from "../../shared/local-models";
import type { LlamaCustomModel } from "../../shared/settings";
import { api } from "../api";
import { HfBrowseSection } from "./HfBrowseSection";
import { ModelDialog, type ModelModalProps, quietly } from "./ModelDialog";
import { useModelRows } from "./useModelRows";

const TEXTS = {
  name: "Offline AI models",
  kicker: "Offline AI",
  title: "Choose an AI model",
  lede: "Bigger models reason more carefully, but want more RAM and patience. Pick one to run fully offline on your machine.",
  removal: "Remove this AI model from disk? Multi-GB file — you can reinstall it later.",
};

/** Installs, removes and chooses what answers in a chat without a network. */
export function LlamaModelModal({ onInstalled, ...props }: ModelModalProps) {
  const [customModels, setCustomModels] = useState<readonly LlamaCustomModel[]>([]);
  const engine = useMemo(() => {
    const getModelsState = async () => {
      const state = await api.llama.getModelsState();
      setCustomModels(state.customModels);
      return state;
    };
    return { ...api.llama, getModelsState };
  }, []);
  const [rows, setRows] = useModelRows(engine, LLAMA_MODELS, (id) => {
    if (isCustomLlamaModelId(id)) quietly(engine.getModelsState());
    else onInstalled?.(id);
  });

  async function removeCustom(id: string): Promise<void> {
    if (!(await props.confirm({ question: TEXTS.removal, agreeLabel: "Remove" }))) return;
    await engine.deleteModel(id);
    await engine.getModelsState();
    setRows(({ [id]: _removed, ...others }) => others);
  }

  return (
    <ModelDialog
      {...props}
      engine={engine}
      models={LLAMA_MODELS}
      rows={rows}
      onRowsChange={setRows}
      texts={TEXTS}
    >
      <HfBrowseSection
        customCatalog={customModels}
        customRows={rows}
        onActivate={(id) => quietly(engine.setActiveModel(id))}
        onDelete={(id) => quietly(removeCustom(id))}
      />
    </ModelDialog>
  );
}
