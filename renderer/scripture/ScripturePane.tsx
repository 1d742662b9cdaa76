import type { CSSProperties, ReactNode, RefObject, UIEvent } from "react";
import { useSetting } from "../stores/settings";
import { useWantedFocus } from "../workspace/panes/useWantedFocus";
import styles from "./ScripturePane.module.css";

interface ScripturePaneProps {
  header: ReactNode;
  children: ReactNode;
}

/** The frame of a Scripture page. Its text has the size and the spacing that the person has chosen. */
export function ScripturePane({ header, children }: ScripturePaneProps) {
  const text = {
    "--text-size": `${useSetting("bibleFontSize")}px`,
    "--text-leading": useSetting("bibleLineHeight"),
  };
  const shown = {
    numbers: useSetting("showVerseNumbers"),
    tints: useSetting("showTopicVerseHighlights"),
    ribbons: useSetting("showVerseRibbons"),
  };
  const unwanted = Object.entries(shown).flatMap(([mark, isShown]) => (isShown ? [] : mark));
  return (
    <div
      className={styles.pane}
      style={text as CSSProperties}
      data-without={unwanted.join(" ") || undefined}
    >
      <header className={styles.header}>{header}</header>
      {children}
    </div>
  );
}

interface ScriptureTextProps {
  ref: RefObject<HTMLDivElement | null>;
  onScroll?: (event: UIEvent<HTMLElement>) => void;
  children: ReactNode;
}

/** The scrolling part of the page, which has the keyboard after a press on its tab. */
export function ScriptureText({ ref, onScroll, children }: ScriptureTextProps) {
  // Whoever opens it sees what the keys belong to. The ring is for those who come with Tab.
  useWantedFocus(ref, () => ref.current?.focus({ preventScroll: true, focusVisible: false }));
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keys scroll it
    <div ref={ref} className={styles.text} onScroll={onScroll} tabIndex={0}>
      {children}
    </div>
  );
}
