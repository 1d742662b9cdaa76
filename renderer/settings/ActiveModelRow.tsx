/*
 * Shows one settings row with the active model's name and size, and owns the open state of the
 * dialog where models are managed. The row reads everything from the engine state passed in.
 * Closing the dialog asks the engine to read its models again, which is how a choice made there
 * reaches the row.
 */
import { type ComponentType, useState } from "react";
import type { OfferedModel } from "../../shared/local-models";
import type { LocalModelsState } from "../../shared/transcription";
import type { ModelModalProps } from "../local-models/ModelDialog";
import { formatModelSize } from "../local-models/model-size";
import { Row, StateField } from "./controls";
import type { EngineState } from "./useLocalEngine";

interface ActiveModelRowProps {
  description: string;
  engine: EngineState;
  /** All that can be active. */
  offered: readonly NamedModel[];
  /** Where models are installed and chosen. */
  Dialog: ComponentType<ModelModalProps>;
  confirm: ModelModalProps["confirm"];
}

type NamedModel = Pick<OfferedModel, "id" | "label" | "sizeLabel">;

/** Names the model that an engine uses, and opens the dialog for all of them. */
export function ActiveModelRow(props: ActiveModelRowProps) {
  const { description, engine, offered, Dialog, confirm } = props;
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  // Null before the models are read as well as when none is active; null also turns the button
  // into "Install a model…".
  const name = engine.models && nameActiveModel(engine.models, offered);
  return (
    <>
      <Row label="Active model" description={description}>
        <StateField
          state={name ?? "None installed"}
          isEmpty={name === null}
          action={{
            label: name === null ? "Install a model…" : "Manage models…",
            isDisabled: engine.problem !== null,
            act: () => setIsDialogOpen(true),
          }}
        />
      </Row>
      <Dialog
        open={isDialogOpen}
        initialModelId={engine.models?.active ?? undefined}
        confirm={confirm}
        onClose={() => {
          setIsDialogOpen(false);
          engine.readModels(); // no event tells that another voice model was chosen
        }}
      />
    </>
  );
}

function nameActiveModel(
  { active, models }: LocalModelsState,
  offered: readonly NamedModel[],
): string | null {
  const model = offered.find(({ id }) => id === active);
  // An active id outside the offered list is shown as the bare id; a null one is returned as null.
  if (!model) return active;
  const file = models.find(({ id }) => id === active);
  // The file's real size wins over the listed one once the file is present.
  const size = file?.kind === "present" ? formatModelSize(file.sizeBytes) : model.sizeLabel;
  return `${model.label} · ${size}`;
}
