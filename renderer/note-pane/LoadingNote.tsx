import { use, useEffect, useLayoutEffect, useRef } from "react";
import type { TabPath } from "../../shared/workspace";
import { isHoldingLetters, keepWritten } from "../ui/held-letters";
import { findPageFocus, hasTopLayer, whenUncovered } from "../ui/top-layer";
import { ShownTabContext } from "../workspace/panes/useWantedFocus";
import styles from "./LoadingNote.module.css";

interface LoadingNoteProps {
  path: TabPath;
  /** An input method has begun or ended a word: until then the note has to wait. */
  onComposing: (isComposing: boolean) => void;
}

/** Stands for a note that is being read. Who has opened it can write already, though it shows later. */
export function LoadingNote({ path, onComposing }: LoadingNoteProps) {
  const { isFocused, wantedFocus } = use(ShownTabContext);
  const fieldRef = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    const takeFocus = () => {
      const focused = findPageFocus();
      // One may have gone back to it, or closed the tab beside it.
      if (!focused && !isHoldingLetters()) wantedFocus.ask(path);
      const isWanted =
        wantedFocus.isAsked(path) && wantedFocus.request.getState()?.from === focused;
      if (!focused || isWanted) fieldRef.current?.focus({ preventScroll: true });
    };
    if (!isFocused) return;
    if (!hasTopLayer()) takeFocus(); // before the next key
    return whenUncovered(takeFocus);
  }, [isFocused, wantedFocus, path]);
  useEffect(() => () => onComposing(false), [onComposing]); // one may leave in the middle of a word
  return (
    <div className={styles.loading}>
      Loading…
      <textarea
        ref={fieldRef}
        className={styles.field}
        aria-label="Loading…"
        data-held-letters
        onInput={({ currentTarget, nativeEvent }) => {
          if (!(nativeEvent as InputEvent).isComposing) keepWritten(currentTarget);
        }}
        onCompositionStart={() => onComposing(true)}
        onCompositionEnd={({ currentTarget }) => {
          keepWritten(currentTarget);
          onComposing(false);
        }}
      />
    </div>
  );
}
