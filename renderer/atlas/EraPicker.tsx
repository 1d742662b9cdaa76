import { ATLASES, getAtlas } from "./atlases";
import styles from "./EraPicker.module.css";

interface EraPickerProps {
  atlasId: string;
  onChoose: (atlasId: string) => void;
}

export function EraPicker({ atlasId, onChoose }: EraPickerProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: there is no form here
    <div className={styles.picker} role="group" aria-label="Map era">
      <div className={styles.field}>
        <select
          className={styles.select}
          aria-label="Choose biblical era"
          value={atlasId}
          onChange={({ target }) => onChoose(target.value)}
        >
          {ATLASES.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </select>
        <span className={styles.caret} aria-hidden="true">
          ▾
        </span>
      </div>
      <p className={styles.description}>{getAtlas(atlasId)?.description}</p>
    </div>
  );
}
