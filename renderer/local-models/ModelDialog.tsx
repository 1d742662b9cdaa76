import {
  type Dispatch,
  type ReactNode,
  type SetStateAction,
  useEffect,
  useEffectEvent,
  useState,
} from "react";
import { MODEL_HUB, type OfferedModel } from "../../shared/local-models";
import { CloseButton } from "../dialogs/CloseButton";
import type { Confirmation } from "../dialogs/dialogs";
import { Modal } from "../dialogs/Modal";
import { ButtonRows } from "../ui/list/ButtonRows";
import styles from "./ModelDialog.module.css";
import { followFiles, followRemoval, type ModelRowState, type ModelRows } from "./model-rows";
import { formatModelSize, toPercent } from "./model-size";
import type { ModelEngine } from "./useModelRows";

/** What the window hands to a dialog for the models of an engine. */
export interface ModelModalProps {
  open: boolean;
  /** Asks the owner to close it. */
  onClose: () => void;
  /** Selected when it opens. */
  initialModelId?: string;
  /** Hears of each offered model whose download is done, whoever asked for it. */
  onInstalled?: (id: string) => void;
  /** Asks the person before a model is removed. */
  confirm: (question: Confirmation) => Promise<true | null>;
}

interface ModelDialogProps extends Omit<ModelModalProps, "onInstalled"> {
  engine: ModelEngine;
  models: readonly OfferedModel[];
  rows: ModelRows;
  onRowsChange: Dispatch<SetStateAction<ModelRows>>;
  texts: { name: string; kicker: string; title: string; lede: string; removal: string };
  /** Stands below the offered models. */
  children?: ReactNode;
}

/** Where the person installs, removes and chooses what an engine runs on. */
export function ModelDialog({ open, onClose, texts, children, ...props }: ModelDialogProps) {
  const { engine, models, rows, onRowsChange, initialModelId, confirm } = props;
  const [selectedId, setSelectedId] = useState(
    () => models.find(({ recommended }) => recommended)?.id,
  );
  const [wasOpen, setWasOpen] = useState(false);
  if (open !== wasOpen) {
    setWasOpen(open);
    // Before it is drawn, as the selected row takes the focus.
    if (open && models.some(({ id }) => id === initialModelId)) setSelectedId(initialModelId);
  }
  const selected = models.find(({ id }) => id === selectedId);

  const readFiles = useEffectEvent(async () => {
    const { models } = await engine.getModelsState();
    onRowsChange((rows) => followFiles(rows, models));
  });
  useEffect(() => {
    if (open) readFiles().catch(() => {}); // the rows stay as they are
  }, [open]);

  async function remove(id: string): Promise<void> {
    if (!(await confirm({ question: texts.removal, agreeLabel: "Remove" }))) return;
    await engine.deleteModel(id);
    const { models } = await engine.getModelsState();
    onRowsChange((rows) => followRemoval(rows, models));
  }

  function choose(id: string): void {
    setSelectedId(id);
    if (rows[id]?.installed) quietly(engine.setActiveModel(id));
  }

  return (
    <Modal open={open} onClose={onClose} ariaLabel={texts.name} align="center" autoFocus>
      <div className={styles.dialog}>
        <header className={styles.header}>
          <p className="qm-label">{texts.kicker}</p>
          <h2 className={styles.title}>{texts.title}</h2>
          <p className={styles.lede}>{texts.lede}</p>
          <div className={styles.close}>
            <CloseButton label="Close" onClose={onClose} />
          </div>
        </header>
        <div className={styles.body}>
          <ButtonRows>
            {models.map((model) => (
              <ModelRow
                key={model.id}
                model={model}
                row={rows[model.id] as ModelRowState}
                isSelected={model.id === selectedId}
                onClick={() => choose(model.id)}
              />
            ))}
          </ButtonRows>
          {children}
        </div>
        {selected && (
          <ModelFooter
            model={selected}
            row={rows[selected.id] as ModelRowState}
            onDelete={() => quietly(remove(selected.id))}
            onCancel={() => quietly(engine.cancelDownload(selected.id))}
            onInstall={() => quietly(engine.downloadModel(selected.id))}
            onDone={onClose}
          />
        )}
      </div>
    </Modal>
  );
}

/** For requests whose failure changes no row: the engine's events tell what has come of them. */
export function quietly(request: Promise<unknown>): void {
  request.catch(() => {});
}

interface ModelRowProps {
  model: OfferedModel;
  row: ModelRowState;
  isSelected: boolean;
  onClick: () => void;
}

function ModelRow({ model, row, isSelected, onClick }: ModelRowProps) {
  const percent = Math.min(100, toPercent(row.downloaded, Math.max(row.total, 1)));
  return (
    <button
      ref={isSelected ? showWhole : undefined}
      type="button"
      className={styles.row}
      tabIndex={-1}
      aria-current={isSelected || undefined}
      data-autofocus={isSelected || undefined}
      onClick={onClick}
    >
      <span className={styles.marker} />
      <span className={styles.name}>
        {model.label}
        {model.recommended && !row.installed && <span className={styles.badge}>Recommended</span>}
        {row.installed && <span className={styles.installed}>Installed</span>}
      </span>
      <span className={styles.size}>{model.sizeLabel}</span>
      <span className={styles.blurb}>{model.blurb}</span>
      {row.installing && (
        <span className={styles.progress}>
          <span className={styles.track}>
            <span className={styles.bar} style={{ width: `${percent}%` }} />
          </span>
          {formatModelSize(row.downloaded)} / {formatModelSize(row.total)}
        </span>
      )}
      {row.error && !row.installing && <span className={styles.error}>{row.error}</span>}
    </button>
  );
}

/** The selected row may lie below the edge of a small window, when the dialog opens too. */
function showWhole(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: "nearest" });
}

interface ModelFooterProps {
  model: OfferedModel;
  row: ModelRowState;
  onDelete: () => void;
  onCancel: () => void;
  onInstall: () => void;
  onDone: () => void;
}

function ModelFooter({ model, row, onDelete, onCancel, onInstall, onDone }: ModelFooterProps) {
  let text = `Source: ${new URL(MODEL_HUB).host} · ${model.sizeLabel}`;
  let next = { label: "Install", act: onInstall };
  if (row.installing) {
    text = `Downloading ${model.label}… ${toPercent(row.downloaded, row.total)}%`;
    next = { label: "Cancel", act: onCancel };
  } else if (row.installed) {
    text = `${model.label} is installed.`;
    next = { label: "Done", act: onDone };
  }
  return (
    <footer className={styles.footer}>
      <p className={styles.status}>{text}</p>
      {row.installed && !row.installing && (
        <button type="button" className="qm-button" onClick={onDelete}>
          Delete
        </button>
      )}
      {/* One button, whatever it says: so it keeps the focus when a download begins or ends. */}
      <button
        type="button"
        className={`qm-button ${row.installing ? "" : "qm-button-primary"}`}
        onClick={next.act}
      >
        {next.label}
      </button>
    </footer>
  );
}
