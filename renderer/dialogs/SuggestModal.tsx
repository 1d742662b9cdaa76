import { type ReactNode, useId, useMemo, useState } from "react";
import { defaultFilter, rankItems } from "./default-filter";
import { Modal } from "./Modal";
import { PickerField } from "./PickerField";
import { PickerList } from "./PickerList";
import styles from "./SuggestModal.module.css";
import { useFuzzyListNav } from "./useFuzzyListNav";

const ROW_HEIGHT = 56;

interface SuggestModalProps<Item> {
  open: boolean;
  /** The field's, and the dialog's name for screen readers. */
  placeholder?: string;
  items: readonly Item[];
  getLabel: (item: Item) => string;
  getDescription?: (item: Item) => string;
  /** Tells an item from all others. */
  getKey: (item: Item) => string;
  /** Whether an item answers what is typed, or how well; 0 drops it. Always the same function. */
  filter?: (query: string, item: Item) => number | boolean;
  onPick: (item: Item) => void;
  onClose: () => void;
  emptyText?: string;
  renderRow?: (item: Item, isSelected: boolean, query: string) => ReactNode;
}

/** A field above the list of what it finds, from which a person picks one with the keys or the mouse. */
export function SuggestModal<Item>({ open, ...props }: SuggestModalProps<Item>) {
  return open && <Suggestions {...props} />;
}

function Suggestions<Item>({
  placeholder,
  items,
  getLabel,
  getDescription,
  getKey,
  filter,
  onPick,
  onClose,
  emptyText = "No matches",
  renderRow,
}: Omit<SuggestModalProps<Item>, "open">) {
  const [query, setQuery] = useState("");
  const listId = useId();
  const results = useMemo(
    () =>
      rankItems(items, (item) =>
        filter ? filter(query, item) : defaultFilter(query, item, getLabel),
      ),
    [items, query, filter, getLabel],
  );
  function pick(item: Item): void {
    onPick(item);
    onClose();
  }

  const { cursor, setCursor, hearKey } = useFuzzyListNav(results, pick);

  return (
    <Modal
      open
      onClose={onClose}
      ariaLabel={placeholder ?? "Suggest"}
      topPad="18vh"
      onKeyDown={hearKey}
    >
      <PickerField
        placeholder={placeholder ?? "Type to search…"}
        query={query}
        onChange={setQuery}
        listId={listId}
        current={results.length > 0 ? cursor : null}
        className={styles.field}
      />
      <PickerList
        id={listId}
        label={placeholder ?? "Suggest"}
        items={results}
        getKey={getKey}
        rowHeight={ROW_HEIGHT}
        cursor={cursor}
        onMoveCursor={setCursor}
        onPick={pick}
        renderRow={(item, isSelected) =>
          renderRow ? (
            renderRow(item, isSelected, query)
          ) : (
            <SuggestText label={getLabel(item)} description={getDescription?.(item)} />
          )
        }
        emptyText={emptyText}
        className={styles.list}
      />
    </Modal>
  );
}

interface SuggestTextProps {
  label: string;
  description?: string;
}

/** A row's label above its description. */
export function SuggestText({ label, description }: SuggestTextProps) {
  return (
    <span className={styles.text}>
      <span className={`qm-one-line ${styles.label}`}>
        <bdi>{label}</bdi>
      </span>
      {description && <span className={`qm-one-line ${styles.description}`}>{description}</span>}
    </span>
  );
}
