import { createContext, type ReactNode, use, useId, useState } from "react";
import type { FileLocation } from "../../shared/settings";
import { usePalette } from "../ui/palette";
import styles from "./controls.module.css";

/*
 * What all panes are made of. A control shows the value that it is given and reports another one; it
 * never keeps or stores any.
 */

interface SectionHeadingProps {
  kicker?: string;
  title: string;
  lede?: string;
}

/** The heading of a pane. */
export function SectionHeading({ kicker, title, lede }: SectionHeadingProps) {
  return (
    <hgroup className={styles.heading}>
      {kicker && <p className="qm-label">{kicker}</p>}
      <h2 className={styles.title}>{title}</h2>
      {lede && <p className={styles.lede}>{lede}</p>}
    </hgroup>
  );
}

interface RowProps {
  label: string;
  description?: string;
  children: ReactNode;
}

/** One setting: what it is called and does, and its control. */
export function Row({ label, description, children }: RowProps) {
  const id = useId();
  const ids = { id, "aria-describedby": description && `${id}-description` };
  return (
    <div className={styles.row}>
      <div className={styles.words}>
        <label id={labelOf(id)} htmlFor={id}>
          {label}
        </label>
        {description && (
          <p id={ids["aria-describedby"]} className={styles.description}>
            {description}
          </p>
        )}
      </div>
      <div className={styles.control}>
        <RowContext value={ids}>{children}</RowContext>
      </div>
    </div>
  );
}

/** Makes screen readers say the row's words with its control. */
const RowContext = createContext<{ id?: string; "aria-describedby"?: string }>({});

function labelOf(id = ""): string {
  return `${id}-label`;
}

/** For a button in a row, which has a name of its own: the ids of the row's words. */
export function useRowWords(): string {
  const { id, "aria-describedby": description = "" } = use(RowContext);
  return `${labelOf(id)} ${description}`.trim();
}

interface ToggleProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  ariaLabel?: string;
}

export function Toggle({ checked, onChange, ariaLabel }: ToggleProps) {
  const { mode } = usePalette();
  return (
    <button
      {...use(RowContext)}
      type="button"
      role="switch"
      className={styles.toggle}
      data-mode={mode}
      aria-checked={checked}
      aria-label={ariaLabel}
      onClick={() => onChange(!checked)}
    />
  );
}

interface TextInputProps {
  value: string;
  /** Gets the whole text after every edit, just as it was typed. */
  onChange: (text: string) => void;
  placeholder?: string;
  ariaLabel?: string;
  /** In px. */
  width?: number;
  mono?: boolean;
  /** Of a `datalist` with what it offers. */
  listId?: string;
  /** Gets the text when the person leaves it, presses Enter or takes one that is offered. */
  onFinish?: (text: string) => void;
}

export function TextInput(props: TextInputProps) {
  const { value, onChange, placeholder, ariaLabel, width, mono, listId, onFinish } = props;
  return (
    <input
      {...use(RowContext)}
      type="text"
      className={styles.field}
      data-mono={mono || undefined}
      style={{ width }}
      value={value}
      placeholder={placeholder}
      aria-label={ariaLabel}
      spellCheck={false}
      list={listId}
      onChange={({ target, nativeEvent }) => {
        onChange(target.value);
        if (isTakenFromList(nativeEvent)) onFinish?.(target.value);
      }}
      onBlur={(event) => onFinish?.(event.target.value)}
      onKeyDown={({ key, currentTarget }) => key === "Enter" && onFinish?.(currentTarget.value)}
    />
  );
}

function isTakenFromList(event: Event): boolean {
  return !(event instanceof InputEvent) || event.inputType === "insertReplacementText";
}

interface NumberFieldProps {
  value: number;
  /** Gets a number from `min` to `max` after every edit. */
  onChange: (value: number) => void;
  min: number;
  max: number;
  /** Of the field's own arrows. Any number between can be typed. */
  step: number;
  suffix?: string;
}

export function NumberField({ value, onChange, min, max, step, suffix }: NumberFieldProps) {
  /** What is being typed, which may be the beginning of a number only. */
  const [typed, setTyped] = useState<string | null>(null);
  const showValue = () => setTyped(null);
  return (
    <span className={styles.number}>
      <input
        {...use(RowContext)}
        type="number"
        className={styles.field}
        data-mono
        style={{ paddingRight: suffix && `calc(${suffix.length}ch + var(--space-6))` }}
        {...{ min, max, step }}
        value={typed ?? value}
        onChange={({ target }) => {
          setTyped(target.value);
          // An empty field counts as 0, unless it is empty for what can't be read, such as "1e".
          if (!target.validity.badInput) onChange(clamp(Number(target.value), min, max));
        }}
        onBlur={showValue}
        onKeyDown={({ key }) => key === "Enter" && showValue()}
      />
      {suffix && <span className={styles.suffix}>{suffix}</span>}
    </span>
  );
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(Math.max(min, value), max);
}

export interface SelectOption {
  value: string;
  label: string;
}

interface SelectProps {
  value: string;
  onChange: (value: string) => void;
  options: readonly SelectOption[];
  ariaLabel?: string;
  isDisabled?: boolean;
  /** What the value is called when it isn't offered. */
  otherLabel?: string;
}

export function Select(props: SelectProps) {
  const { value, onChange, options, ariaLabel, isDisabled, otherLabel = value } = props;
  const isOffered = options.some((option) => option.value === value);
  return (
    <select
      {...use(RowContext)}
      className={styles.field}
      value={value}
      aria-label={ariaLabel}
      disabled={isDisabled}
      onChange={(event) => onChange(event.target.value)}
    >
      {!isOffered && (
        <option value={value} disabled>
          {otherLabel}
        </option>
      )}
      {options.map(({ value, label }) => (
        <option key={value} value={value}>
          {label}
        </option>
      ))}
    </select>
  );
}

interface FileLocationFieldProps {
  value: FileLocation;
  onChange: (location: FileLocation) => void;
  ariaLabel: string;
  specifiedPlaceholder?: string;
}

const LOCATION_OPTIONS: { value: FileLocation["mode"]; label: string }[] = [
  { value: "study-root", label: "Study root" },
  { value: "current-folder", label: "Same folder as current file" },
  { value: "specified", label: "Specified folder" },
];

/** Keeps the path while another place is chosen. */
export function FileLocationField(props: FileLocationFieldProps) {
  const { value, onChange, ariaLabel, specifiedPlaceholder = "folder/subfolder" } = props;
  const { id, ...description } = use(RowContext); // the label belongs to the list
  return (
    <div className={styles.location}>
      <Select
        value={value.mode}
        options={LOCATION_OPTIONS}
        ariaLabel={ariaLabel}
        onChange={(mode) => onChange({ ...value, mode: mode as FileLocation["mode"] })}
      />
      {value.mode === "specified" && (
        <RowContext value={description}>
          <TextInput
            value={value.path}
            placeholder={specifiedPlaceholder}
            ariaLabel={`${ariaLabel} — folder path`}
            width={240}
            mono
            onChange={(path) => onChange({ ...value, path })}
          />
        </RowContext>
      )}
    </div>
  );
}

interface StateFieldProps {
  state: string;
  /** The state is that there is nothing. */
  isEmpty?: boolean;
  detail?: string;
  /** What can be done about it. */
  action?: { label: string; isDisabled: boolean; act: () => void };
}

/** Says how something stands that isn't a setting. */
export function StateField({ state, isEmpty, detail, action }: StateFieldProps) {
  const { id } = use(RowContext);
  const words = useRowWords();
  return (
    <div className={styles.state}>
      <output id={id} data-empty={isEmpty || undefined}>
        {state}
      </output>
      {detail && <p className={styles.detail}>{detail}</p>}
      {action && (
        <button
          type="button"
          className={styles.button}
          aria-describedby={`${id} ${words}`}
          disabled={action.isDisabled}
          onClick={action.act}
        >
          {action.label}
        </button>
      )}
    </div>
  );
}

/** A field, and below it what its value comes to. */
export function FieldWithNote({ note, children }: { note: string; children: ReactNode }) {
  return (
    <div className={styles.state}>
      {children}
      <p className={styles.detail}>{note}</p>
    </div>
  );
}

/** Says above the rows of a pane what this machine lacks for them. */
export function Notice({ children }: { children: ReactNode }) {
  return (
    <p className={styles.notice} role="status">
      {children}
    </p>
  );
}

export function Subheading({ children }: { children: ReactNode }) {
  return <h3 className={styles.subheading}>{children}</h3>;
}

export function HotkeyResetButton({ onClick }: { onClick: () => void }) {
  return (
    <button type="button" className={styles.button} onClick={onClick}>
      Reset to defaults
    </button>
  );
}
