import { useRef, useState } from "react";
import { eventToCombo, formatCombo } from "../../shared/hotkeys";
import { IS_MAC } from "../ui/platform";
import { useTopLayer } from "../ui/top-layer";
import { useRowWords } from "./controls";
import styles from "./HotkeyInput.module.css";

interface HotkeyInputProps {
  /** Empty when none is set. */
  value: string;
  onChange: (combo: string) => void;
  /** What it is for. */
  ariaLabel: string;
}

/** Shows a hotkey, and takes another one when it is pressed. */
export function HotkeyInput({ value, onChange, ariaLabel }: HotkeyInputProps) {
  const [isCapturing, setIsCapturing] = useState(false);
  const [hasRefused, setHasRefused] = useState(false);
  const buttonRef = useRef<HTMLButtonElement>(null);
  const words = useRowWords();
  const question = hasRefused ? "Not “+”. Press another…" : "Press a key combo…";
  function startCapture(): void {
    setHasRefused(false);
    setIsCapturing(true);
  }
  function endCapture(): void {
    setIsCapturing(false);
    buttonRef.current?.blur();
  }

  const shown = isCapturing ? question : formatCombo(value, IS_MAC) || "Not set";
  return (
    <span className={styles.hotkey}>
      {isCapturing && (
        <CaptureLayer
          onEnd={endCapture}
          onRefuse={() => setHasRefused(true)}
          onCombo={(combo) => {
            onChange(combo);
            endCapture();
          }}
        />
      )}
      {value !== "" && !isCapturing && (
        <button
          type="button"
          className={styles.clear}
          title="Clear hotkey"
          aria-label={`Clear hotkey: ${ariaLabel}`}
          onClick={() => onChange("")}
        >
          clear
        </button>
      )}
      <button
        ref={buttonRef}
        type="button"
        className={styles.combo}
        aria-label={`${ariaLabel}: ${shown}`}
        aria-describedby={words}
        aria-pressed={isCapturing}
        onClick={() => (isCapturing ? endCapture() : startCapture())}
        onBlur={() => setIsCapturing(false)} // whoever turns to something else wants its keys there
      >
        {shown}
      </button>
    </span>
  );
}

interface CaptureLayerProps {
  onCombo: (combo: string) => void;
  onEnd: () => void;
  /** Hears of a "+", which stands between the keys of a hotkey and can't be one. */
  onRefuse: () => void;
}

/** Takes all keys while it is there, also those of the dialog around it. */
function CaptureLayer({ onCombo, onEnd, onRefuse }: CaptureLayerProps) {
  useTopLayer({
    hearKey(event) {
      event.preventDefault();
      if (event.repeat) return; // the key that has begun it may still be held
      const combo = eventToCombo(event, IS_MAC);
      if (combo === "Escape") onEnd();
      else if (combo !== null) onCombo(combo);
      else if (event.key === "+") onRefuse();
    },
  });
  return null;
}
