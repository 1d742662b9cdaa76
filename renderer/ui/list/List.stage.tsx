import { VirtualList } from "./VirtualList";

interface ListStageProps {
  names: string[];
  onOpen: (name: string) => void;
}

/** A long list in a small box, for its tests. */
export function ListStage({ names, onOpen }: ListStageProps) {
  return (
    <div style={{ width: 200, height: 300 }}>
      <VirtualList
        label="Names"
        items={names}
        keyOf={String}
        rowHeight={30}
        renderRow={(name, tabIndex) => (
          <button
            type="button"
            tabIndex={tabIndex}
            style={{ height: 30, width: "100%" }}
            onClick={() => onOpen(name)}
          >
            {name}
          </button>
        )}
      />
    </div>
  );
}
