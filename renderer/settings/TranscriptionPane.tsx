import type { ReactNode } from "react";
import { WHISPER_MODELS } from "../../shared/local-models";
import { api } from "../api";
import type { ModelModalProps } from "../local-models/ModelDialog";
import { TranscriptionModelModal } from "../local-models/TranscriptionModelModal";
import { ActiveModelRow } from "./ActiveModelRow";
import { Notice, Subheading } from "./controls";
import { useLocalEngine } from "./useLocalEngine";

interface TranscriptionPaneProps {
  confirm: ModelModalProps["confirm"];
  /** The rows of its settings. */
  children: ReactNode;
}

/** What writes recordings down, and how. */
export function TranscriptionPane({ confirm, children }: TranscriptionPaneProps) {
  const engine = useLocalEngine(api.whisper);
  return (
    <>
      {engine.problem !== null && (
        <Notice>
          {engine.problem || "Voice transcription is not yet available on this build."}
        </Notice>
      )}
      <Subheading>Model</Subheading>
      <ActiveModelRow
        description="Bigger models are more accurate but use more disk and run slower. You can install several and switch between them."
        engine={engine}
        offered={WHISPER_MODELS}
        Dialog={TranscriptionModelModal}
        confirm={confirm}
      />
      {children}
    </>
  );
}
