import { memo, useCallback, useEffect, useMemo, useRef, useState } from "react";
import { CloseButton } from "../dialogs/CloseButton";
import { Modal } from "../dialogs/Modal";
import { inSystemWords } from "../ui/platform";
import { toRoman } from "../ui/roman";
import { Ornament, Sign } from "../ui/Sign";
import { isTextField } from "../ui/text-field";
import { useTopLayer } from "../ui/top-layer";
import { DEFAULT_TEMPLATES } from "./default-templates";
import styles from "./TemplateModal.module.css";
import {
  applyTemplate,
  initialValues,
  type NoteTemplate,
  type TemplateNote,
  type TemplateValues,
} from "./templates";
import { VariableField } from "./VariableField";

interface TemplateModalProps {
  open: boolean;
  templates?: readonly NoteTemplate[];
  onClose: () => void;
  /** Makes the note, and closes the dialog if that succeeds. */
  onCreate: (note: TemplateNote) => Promise<void>;
}

/** Begins a note from a template. Each opening starts anew with the first one. */
export function TemplateModal({
  open,
  templates = DEFAULT_TEMPLATES,
  ...props
}: TemplateModalProps) {
  const [first] = templates;
  if (!open) return null;
  if (!first) return <EmptyLayer onClose={props.onClose} />;
  return <TemplateDialog {...props} templates={templates} first={first} />;
}

/** Draws nothing, and still leaves by Escape. */
function EmptyLayer({ onClose }: Pick<TemplateModalProps, "onClose">) {
  useTopLayer({
    hearKey(event) {
      if (event.key !== "Escape") return;
      event.preventDefault();
      onClose();
    },
  });
  return null;
}

interface TemplateDialogProps extends Pick<TemplateModalProps, "onClose" | "onCreate"> {
  templates: readonly NoteTemplate[];
  first: NoteTemplate;
}

function TemplateDialog({ templates, first, onClose, onCreate }: TemplateDialogProps) {
  const [template, setTemplate] = useState(first);
  const [values, setValues] = useState(() => initialValues(first));
  const note = useMemo(() => applyTemplate(template, values), [template, values]);
  const isCreating = useRef(false);

  const select = useCallback(
    (next: NoteTemplate | undefined) => {
      if (!next || next === template) return;
      setTemplate(next);
      setValues(initialValues(next));
    },
    [template],
  );

  async function create() {
    if (isCreating.current) return; // a second press would make a second note
    isCreating.current = true;
    try {
      await onCreate(applyTemplate(template, values)); // once more, as midnight may have passed
    } finally {
      isCreating.current = false;
    }
  }

  /** Goes before the buttons, too: Enter makes the note wherever no text is typed. */
  function hearKey(event: KeyboardEvent) {
    const isTyping = isTextField(event.target);
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === "Enter" && (!isTyping || event.metaKey || event.ctrlKey)) {
      event.preventDefault();
      if (!event.repeat) void create();
    } else if (step && !isTyping) {
      event.preventDefault();
      select(templates.at((templates.indexOf(template) + step) % templates.length));
    }
  }

  return (
    <Modal
      open
      onClose={onClose}
      ariaLabel="New note from template"
      align="center"
      isDark // a desk, so that the sheet on it stands out
      onKeyDown={hearKey}
    >
      <div className={styles.desk}>
        <ModalHeader onClose={onClose} />
        <div className={styles.middle}>
          <TemplateList templates={templates} selected={template} onSelect={select} />
          {/* Another template begins at its top. */}
          <TemplateDetails
            key={template.id}
            template={template}
            values={values}
            note={note}
            onChange={(key, value) => setValues(new Map(values).set(key, value))}
          />
        </div>
        <ModalFooter onClose={onClose} onCreate={() => void create()} />
      </div>
    </Modal>
  );
}

function ModalHeader({ onClose }: Pick<TemplateModalProps, "onClose">) {
  return (
    <header className={styles.header}>
      <div>
        <p className="qm-label">Templates · Quillmarsh</p>
        <h2 className={styles.title}>A new note, ready to write</h2>
      </div>
      <CloseButton label="Close" tip="Close (Esc)" onClose={onClose} />
    </header>
  );
}

interface TemplateListProps {
  templates: readonly NoteTemplate[];
  selected: NoteTemplate;
  onSelect: (template: NoteTemplate) => void;
}

/** Rests while a field is filled in. */
const TemplateList = memo(function TemplateList(props: TemplateListProps) {
  const { templates, selected, onSelect } = props;
  const listRef = useRef<HTMLElement>(null);
  useEffect(() => {
    const row = listRef.current?.querySelector<HTMLElement>(`[data-template="${selected.id}"]`);
    if (listRef.current?.contains(document.activeElement)) row?.focus();
    row?.scrollIntoView({ block: "nearest" });
  }, [selected]);
  return (
    <nav ref={listRef} className={styles.list} aria-label="Templates">
      <p className={styles.contents}>
        <span className="qm-label">Contents</span> <span>{templates.length}</span>
      </p>
      {templates.map((template, i) => (
        <TemplateRow
          key={template.id}
          template={template}
          numeral={toRoman(i + 1, 16)}
          isSelected={template === selected}
          onSelect={() => onSelect(template)}
        />
      ))}
    </nav>
  );
});

interface TemplateRowProps {
  template: NoteTemplate;
  numeral: string;
  isSelected: boolean;
  onSelect: () => void;
}

function TemplateRow({ template, numeral, isSelected, onSelect }: TemplateRowProps) {
  const { id, icon = "•", name, variables } = template;
  return (
    <button
      type="button"
      className={styles.row}
      data-template={id}
      aria-current={isSelected || undefined}
      data-autofocus={isSelected || undefined}
      tabIndex={isSelected ? 0 : -1} // the arrow keys go through the rest
      onClick={onSelect}
    >
      <span className={styles.numeral}>{numeral}</span>
      <span className={styles.rowIcon}>
        <Ornament character={icon} />
      </span>
      <span className={styles.rowWords}>
        <span className={`qm-one-line ${styles.rowName}`}>{name}</span>
        <span className={styles.count}>
          {variables.length} {variables.length === 1 ? "variable" : "variables"}
        </span>
      </span>
    </button>
  );
}

interface TemplateDetailsProps {
  template: NoteTemplate;
  values: TemplateValues;
  /** What becomes of the template with these values. */
  note: TemplateNote;
  onChange: (key: string, value: string) => void;
}

function TemplateDetails({ template, values, note, onChange }: TemplateDetailsProps) {
  const { icon = "•", name, description, variables } = template;
  return (
    <section className={styles.details} aria-label={name}>
      <h3 className={styles.name}>
        <Ornament character={icon} /> {name}
      </h3>
      <p className={styles.description}>{description}</p>
      <FilenamePlate filename={note.filename} />
      {variables.length > 0 && <SectionEyebrow>Variables</SectionEyebrow>}
      <div className={styles.fields}>
        {variables.map((variable) => (
          <VariableField
            key={variable.key}
            variable={variable}
            value={values.get(variable.key) ?? ""}
            onChange={(value) => onChange(variable.key, value)}
          />
        ))}
      </div>
      <SectionEyebrow>Preview</SectionEyebrow>
      <ManuscriptPage text={note.content} />
    </section>
  );
}

function SectionEyebrow({ children }: { children: string }) {
  return <h4 className={`qm-label ${styles.eyebrow}`}>{children}</h4>;
}

function FilenamePlate({ filename }: { filename: string }) {
  const [stem, extension] = splitFilename(filename);
  return (
    <p className={styles.plate} title={filename}>
      <Sign kind="❧" className={styles.plateSign} />
      <span className="qm-label">Saves as</span>
      <span className={styles.filename}>
        {stem}
        <span className={styles.extension}>{extension}</span>
      </span>
    </p>
  );
}

/** At the last dot, unless the name begins with it. */
function splitFilename(filename: string): [stem: string, extension: string] {
  const dot = filename.lastIndexOf(".");
  return dot > 0 ? [filename.slice(0, dot), filename.slice(dot)] : [filename, ""];
}

/** The note as it will be written, on a ruled sheet. */
function ManuscriptPage({ text }: { text: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard
    <pre className={styles.page} tabIndex={0}>
      {text || "\n"}
    </pre>
  );
}

interface ModalFooterProps {
  onClose: () => void;
  onCreate: () => void;
}

function ModalFooter({ onClose, onCreate }: ModalFooterProps) {
  return (
    <footer className={styles.footer}>
      <p className={styles.hints}>
        <KeyCap>↑</KeyCap> <KeyCap>↓</KeyCap> browse <i>·</i> <KeyCap>⌘</KeyCap> <KeyCap>↵</KeyCap>{" "}
        create <i>·</i> <KeyCap>⎋</KeyCap> close
      </p>
      <button type="button" className="qm-button" onClick={onClose}>
        Cancel
      </button>
      <button type="button" className="qm-button qm-button-primary" onClick={onCreate}>
        Create note
      </button>
    </footer>
  );
}

function KeyCap({ children }: { children: string }) {
  return <kbd className={styles.key}>{inSystemWords(children)}</kbd>;
}
