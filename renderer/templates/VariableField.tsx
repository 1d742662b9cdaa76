import { humanDate, type TemplateVariable } from "./templates";
import styles from "./VariableField.module.css";

/** So many options still stand side by side; more become a list that opens. */
const MOST_BUTTONS = 8;

interface VariableFieldProps {
  variable: TemplateVariable;
  value: string;
  onChange: (value: string) => void;
}

/** Asks for one value of a template. */
export function VariableField({ variable, value, onChange }: VariableFieldProps) {
  const id = `tmpl-var-${variable.key}`;
  const hint = fieldHint(variable);
  return (
    <div className={styles.field}>
      <p className={styles.words}>
        <label id={`${id}-label`} htmlFor={id}>
          {variable.label}
        </label>
        {hint && <span className={styles.hint}>{hint}</span>}
      </p>
      {drawField(variable, id, value, onChange)}
    </div>
  );
}

function fieldHint(variable: TemplateVariable): string {
  switch (variable.kind) {
    case "bible-ref":
      return "scripture reference";
    case "date":
      return "YYYY-MM-DD";
    case "select":
      return `${variable.options.length} options`;
    default:
      return "";
  }
}

function drawField(
  variable: TemplateVariable,
  id: string,
  value: string,
  onChange: (value: string) => void,
) {
  const field = {
    id,
    value,
    className: styles.input,
    onChange: ({ target }: { target: { value: string } }) => onChange(target.value),
  };
  switch (variable.kind) {
    case "date":
      return (
        <div className={styles.date}>
          <input {...field} type="date" />
          <span>{humanDate(value)}</span>
        </div>
      );
    case "bible-ref":
      return (
        <div className={styles.reference}>
          <span aria-hidden="true">§</span>
          <input
            {...field}
            type="text"
            spellCheck={false}
            placeholder="Book chapter:verse — e.g. John 3:16"
          />
        </div>
      );
    case "select":
      if (variable.options.length <= MOST_BUTTONS) {
        return <OptionButtons {...{ id, value, onChange }} options={variable.options} />;
      }
      return (
        <select {...field}>
          {variable.options.map((option) => (
            <option key={option}>{option}</option>
          ))}
        </select>
      );
    default:
      return <input {...field} type="text" spellCheck={false} />;
  }
}

interface OptionButtonsProps {
  id: string;
  options: readonly string[];
  value: string;
  onChange: (value: string) => void;
}

function OptionButtons({ id, options, value, onChange }: OptionButtonsProps) {
  return (
    <div id={id} className={styles.options} role="radiogroup" aria-labelledby={`${id}-label`}>
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: the arrow keys belong to the templates
        <button
          key={option}
          type="button"
          role="radio"
          className={styles.option}
          aria-checked={option === value}
          onClick={() => onChange(option)}
        >
          {option}
        </button>
      ))}
    </div>
  );
}
