import type { SliderRange } from "../../shared/graph";
import styles from "./ForceSlider.module.css";

interface ForceSliderProps extends SliderRange {
  label: string;
  value: number;
  onChange: (value: number) => void;
  /** How the value reads; left out, as a whole number. */
  format?: (value: number) => string;
}

export function ForceSlider({
  label,
  value,
  min,
  max,
  step,
  onChange,
  format = (value) => String(Math.round(value)),
}: ForceSliderProps) {
  return (
    <label className={styles.row}>
      <span className={`qm-one-line ${styles.label}`}>{label}</span>
      <input
        type="range"
        className={styles.slider}
        {...{ min, max, step, value }}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <output className={styles.value}>{format(value)}</output>
    </label>
  );
}
