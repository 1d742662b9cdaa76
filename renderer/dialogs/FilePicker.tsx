import { type CSSProperties, type ReactNode, useId } from "react";
import styles from "./FilePicker.module.css";
import { Modal } from "./Modal";
import { PickerField } from "./PickerField";
import { PickerList } from "./PickerList";
import { useFuzzyListNav } from "./useFuzzyListNav";

const ROW_HEIGHT = 52;

interface FilePickerProps<Row> {
  title: string;
  /** Its name for screen readers, where the title says too little. */
  ariaLabel?: string;
  /** In px, where the window has as much. */
  width: number;
  placeholder: string;
  query: string;
  onChangeQuery: (query: string) => void;
  /** What the list holds, for screen readers. */
  listLabel: string;
  rows: readonly Row[];
  getKey: (row: Row) => string;
  renderRow: (row: Row) => ReactNode;
  /** Stands in place of the rows when there are none. */
  emptyText?: string;
  /** The word for what Enter does. */
  picking: string;
  count: ReactNode;
  onPick: (row: Row) => void;
  onCancel: () => void;
}

/** Asks for one of a study's files, found by what is typed. */
export function FilePicker<Row>({
  title,
  ariaLabel = title,
  width,
  placeholder,
  query,
  onChangeQuery,
  listLabel,
  rows,
  getKey,
  renderRow,
  emptyText = "",
  picking,
  count,
  onPick,
  onCancel,
}: FilePickerProps<Row>) {
  const listId = useId();
  const { cursor, setCursor, hearKey } = useFuzzyListNav(rows, onPick);
  return (
    <Modal open onClose={onCancel} ariaLabel={ariaLabel} topPad="18vh" onKeyDown={hearKey}>
      <h2 className={styles.title} style={{ "--picker-width": `${width}px` } as CSSProperties}>
        {title}
      </h2>
      <PickerField
        placeholder={placeholder}
        query={query}
        onChange={onChangeQuery}
        listId={listId}
        current={rows.length > 0 ? cursor : null}
        className={styles.field}
      />
      <PickerList
        id={listId}
        label={listLabel}
        items={rows}
        getKey={getKey}
        rowHeight={ROW_HEIGHT}
        cursor={cursor}
        onMoveCursor={setCursor}
        onPick={onPick}
        renderRow={renderRow}
        emptyText={emptyText}
        className={styles.list}
      />
      <footer className={styles.footer}>
        <span className={styles.hints}>
          <kbd>↑↓</kbd> navigate <i>·</i> <kbd>↵</kbd> {picking} <i>·</i> <kbd>esc</kbd> cancel
        </span>
        <span className={styles.count}>{count}</span>
      </footer>
    </Modal>
  );
}
