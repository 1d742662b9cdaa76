import { findHotkeyConflicts, HOTKEY_COMMANDS } from "../../shared/own-hotkeys";
import { DEFAULT_HOTKEYS } from "../../shared/settings";
import { changeSetting, changeSettings, useSetting } from "../stores/settings";
import { HotkeyResetButton, Row } from "./controls";
import { HotkeyInput } from "./HotkeyInput";
import styles from "./HotkeysPane.module.css";

/** The hotkeys that can be changed. Two commands may share one: each row says so. */
export function HotkeysPane() {
  const hotkeys = useSetting("hotkeys");
  return (
    <>
      <div className={styles.reset}>
        <HotkeyResetButton onClick={resetHotkeys} />
      </div>
      {HOTKEY_COMMANDS.map(({ id, label, description }) => {
        const combo = hotkeys[id] ?? "";
        const conflicts = findHotkeyConflicts(combo, id, hotkeys);
        return (
          <Row key={id} label={label} description={description}>
            <div className={styles.binding}>
              <HotkeyInput
                value={combo}
                ariaLabel={label}
                onChange={(combo) => setHotkey(id, combo)}
              />
              {conflicts.length > 0 && (
                <p className={styles.conflict} role="alert">
                  Already assigned to: {conflicts.map(nameCommand).join(", ")}
                </p>
              )}
            </div>
          </Row>
        );
      })}
    </>
  );
}

function setHotkey(id: string, combo: string): void {
  changeSettings((current) => ({ ...current, hotkeys: { ...current.hotkeys, [id]: combo } }));
}

function resetHotkeys(): void {
  changeSetting("hotkeys", { ...DEFAULT_HOTKEYS });
}

function nameCommand(id: string): string {
  return HOTKEY_COMMANDS.find((command) => command.id === id)?.label ?? id;
}
