import { WHISPER_MODELS } from "../../shared/local-models";
import { api } from "../api";
import { ModelDialog, type ModelModalProps } from "./ModelDialog";
import { useModelRows } from "./useModelRows";

const TEXTS = {
  name: "Voice transcription models",
  kicker: "Voice transcription",
  title: "Choose a voice model",
  lede: "Bigger models hear more nuance and accent. Pick what fits your patience and disk.",
  removal: "Remove this voice model from disk? You can reinstall it later.",
};

/** Installs, removes and chooses what recordings are written down with. */
export function TranscriptionModelModal({ onInstalled, ...props }: ModelModalProps) {
  const [rows, setRows] = useModelRows(api.whisper, WHISPER_MODELS, (id) => onInstalled?.(id));
  return (
    <ModelDialog
      {...props}
      engine={api.whisper}
      models={WHISPER_MODELS}
      rows={rows}
      onRowsChange={setRows}
      texts={TEXTS}
    />
  );
}
