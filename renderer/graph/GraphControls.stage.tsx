import { useState } from "react";
import type { GraphControlSettings } from "../../shared/graph";
import { GraphControls } from "./GraphControls";

interface GraphControlsStageProps {
  value: GraphControlSettings;
  onChange: (value: GraphControlSettings) => void;
}

/** The controls of a small study, which keeps what they set, for their tests. */
export function GraphControlsStage({ value: start, onChange }: GraphControlsStageProps) {
  const [value, setValue] = useState(start);
  return (
    <GraphControls
      value={value}
      availableTags={["sermon", "Grace"]}
      availableFolders={["/s/Topics/Grace", "/s/Topics/Hope"]}
      hasActiveFile={false}
      onChange={(next) => {
        setValue(next);
        onChange(next);
      }}
      onFit={() => {}}
      onExportImage={() => {}}
    />
  );
}
