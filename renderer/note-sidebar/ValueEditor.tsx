import { useLayoutEffect, useRef } from "react";
import type { FrontmatterValue } from "../../shared/front-matter";
import { ChipEditor } from "./ChipEditor";
import styles from "./Properties.module.css";
import { DROPDOWN_KEYS, inferKind, isDate, listChips, type PropertyKind } from "./property-kinds";

interface ValueEditorProps {
  name: string;
  kind: PropertyKind;
  value: FrontmatterValue;
  onChange: (value: FrontmatterValue) => void;
}

/** The field for a value of one kind. */
export function ValueEditor({ onChange, ...props }: ValueEditorProps) {
  const { name, kind } = props;
  const box = useRef<HTMLDivElement>(null);
  const needsFocus = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another kind is another field
  useLayoutEffect(() => {
    if (needsFocus.current) box.current?.querySelector<HTMLElement>("input, select")?.focus();
    needsFocus.current = false;
  }, [kind]);

  function change(value: FrontmatterValue): void {
    // Who completes a date or clears a number goes on in the field that comes then.
    needsFocus.current = inferKind(name, value) !== kind;
    onChange(value);
  }
  return (
    <div ref={box}>
      <ValueField {...props} onChange={change} />
    </div>
  );
}

function ValueField({ name, kind, value, onChange }: ValueEditorProps) {
  switch (kind) {
    case "boolean":
      return (
        <label className={styles.checkbox}>
          <input
            type="checkbox"
            aria-label={name}
            checked={value === true}
            onChange={({ target }) => onChange(target.checked)}
          />
          {String(value === true)}
        </label>
      );
    case "number":
      return (
        <HalfTypedField
          type="number"
          name={name}
          value={value}
          shownValue={String(value ?? "")}
          read={(text) => (text === "" ? null : Number(text))}
          onChange={onChange}
        />
      );
    case "date":
      return (
        <HalfTypedField
          type="date"
          name={name}
          value={value}
          shownValue={isDate(value) ? value : ""}
          read={(text) => text}
          onChange={onChange}
        />
      );
    case "dropdown":
      return <Dropdown name={name} value={value} onChange={onChange} />;
    case "chips":
      return <ChipEditor name={name} items={listChips(value)} onChange={onChange} />;
    case "list":
      return <LongValue name={name} text={JSON.stringify(value, null, 2)} />;
    case "string":
      return (
        <input
          className={styles.field}
          aria-label={name}
          value={String(value ?? "")}
          onChange={({ target }) => onChange(target.value)}
        />
      );
  }
}

interface LongValueProps {
  name: string;
  text: string;
}

/** A value that is shown as it stands, as the form can't edit it. */
export function LongValue({ name, text }: LongValueProps) {
  return <textarea className={styles.longValue} aria-label={name} readOnly rows={3} value={text} />;
}

interface HalfTypedFieldProps {
  type: "number" | "date";
  name: string;
  value: FrontmatterValue;
  shownValue: string;
  /** What the field's text stands for. */
  read: (text: string) => FrontmatterValue;
  onChange: (value: FrontmatterValue) => void;
}

/**
 * A field that seems empty to the page while its text is only half typed, such as a lone minus sign.
 * So it keeps its text to itself, and takes only values that come from elsewhere.
 */
function HalfTypedField({ type, name, value, shownValue, read, onChange }: HalfTypedFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `read` belongs to the type
  useLayoutEffect(() => {
    if (field.current && read(field.current.value) !== value) field.current.value = shownValue;
  }, [value, shownValue]);

  return (
    <input
      ref={field}
      type={type}
      step={type === "number" ? "any" : undefined}
      max={type === "date" ? "9999-12-31" : undefined} // else a year could have six digits
      className={styles.field}
      aria-label={name}
      // React's "change" would miss the step from a lone minus sign to nothing.
      onInput={({ currentTarget }) => {
        const newValue = read(currentTarget.value);
        if (!currentTarget.validity.badInput && newValue !== value) onChange(newValue);
      }}
      onBlur={({ currentTarget }) => {
        if (currentTarget.validity.badInput) currentTarget.value = shownValue;
      }}
      // Over a number with the focus the wheel would count instead of scrolling.
      onWheel={({ currentTarget }) => currentTarget.blur()}
    />
  );
}

function Dropdown({ name, value, onChange }: Omit<ValueEditorProps, "kind">) {
  const choices = DROPDOWN_KEYS.get(name) ?? [];
  const chosen = typeof value === "string" ? value : "";
  const isOther = chosen !== "" && !choices.includes(chosen);
  return (
    <select
      className={styles.field}
      aria-label={name}
      value={chosen}
      onChange={({ target }) => onChange(target.value)}
    >
      <option value="">—</option>
      {isOther && <option value={chosen}>{chosen}</option>}
      {choices.map((choice) => (
        <option key={choice} value={choice}>
          {choice}
        </option>
      ))}
    </select>
  );
}
