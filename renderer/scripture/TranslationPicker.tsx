import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { TranslationInfo } from "../../shared/bible/records";
import { KEPT_ABOVE_PAGE } from "../ui/above-page";
import { CheckIcon, ChevronDownIcon } from "./icons";
import { placeBelowButton } from "./placement";
import styles from "./TranslationPicker.module.css";
import { returnFocus, useDismiss } from "./useDismiss";

interface TranslationPickerProps {
  /** Those that can be read. */
  translations: readonly TranslationInfo[];
  /** Of the current one, in any case of letters. */
  translationId: string;
  onChange: (id: string) => void;
  /** What the text on the page says it is from: the built-in one answers for one that can't be read. */
  shownLabel?: string;
  /** Whether the list begins below the button's left edge instead of ending below its right one. */
  opensToRight?: boolean;
}

/** Names the translation of a page, and offers the others if there are any. */
export function TranslationPicker({
  translations,
  translationId,
  onChange,
  shownLabel,
  opensToRight = false,
}: TranslationPickerProps) {
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const current = translations.find(({ id }) => id === translationId.toLowerCase());
  const shown = translations.find(({ abbrev }) => abbrev === shownLabel) ?? current;
  const label = shown?.abbrev ?? shownLabel ?? translationId.toUpperCase();
  if (translations.length <= 1) return <span className={styles.chip}>{label}</span>;
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        className={styles.button}
        title="Switch translation"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className={styles.label}>{label}</span>
        <ChevronDownIcon size={12} className={styles.chevron} />
      </button>
      {isOpen && (
        <TranslationMenu
          buttonRef={buttonRef}
          translations={translations}
          current={current}
          opensToRight={opensToRight}
          onChoose={({ id }) => {
            setIsOpen(false);
            onChange(id);
          }}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

interface TranslationMenuProps {
  buttonRef: RefObject<HTMLButtonElement | null>;
  translations: readonly TranslationInfo[];
  current?: TranslationInfo;
  opensToRight: boolean;
  onChoose: (translation: TranslationInfo) => void;
  onClose: () => void;
}

function TranslationMenu({
  buttonRef,
  translations,
  current,
  opensToRight,
  onChoose,
  onClose,
}: TranslationMenuProps) {
  const ref = useRef<HTMLDivElement>(null);
  useDismiss([buttonRef, ref], onClose);

  // biome-ignore lint/correctness/useExhaustiveDependencies: more entries take more room
  useLayoutEffect(() => {
    const [button, menu] = [buttonRef.current, ref.current];
    if (!button || !menu) return;
    const size = { width: menu.offsetWidth, height: menu.offsetHeight };
    const window = { width: innerWidth, height: innerHeight };
    const { left: buttonLeft, right: buttonRight, top, bottom } = button.getBoundingClientRect();
    const right = opensToRight ? buttonLeft + size.width : buttonRight;
    const place = placeBelowButton({ right, top, bottom }, size, window);
    Object.assign(menu.style, { left: `${place.left}px`, top: `${place.top}px` });
  }, [buttonRef, translations.length, opensToRight]);

  useLayoutEffect(() => {
    const [button, menu] = [buttonRef.current, ref.current];
    if (!button || !menu) return;
    const option = menu.querySelector("[aria-selected=true]") ?? menu.firstElementChild;
    (option as HTMLElement).focus();
    return () => returnFocus(menu, button);
  }, [buttonRef]);

  function moveByKey(event: KeyboardEvent): void {
    event.stopPropagation();
    const options = Array.from(ref.current?.children ?? []) as HTMLElement[];
    const place = options.indexOf(document.activeElement as HTMLElement);
    const last = options.length - 1;
    const next = { ArrowDown: place + 1, ArrowUp: place - 1, Home: 0, End: last }[event.key];
    if (next !== undefined) {
      event.preventDefault();
      options[next]?.focus();
    } else if (event.key === "Tab") {
      event.preventDefault();
      onClose();
    }
  }

  return createPortal(
    <div
      ref={ref}
      role="listbox"
      aria-label="Bible translation"
      tabIndex={-1}
      className={`qm-menu ${styles.menu}`}
      {...KEPT_ABOVE_PAGE}
      onKeyDown={moveByKey}
    >
      {translations.map((translation) => (
        <button
          key={translation.id}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={translation === current}
          className={`qm-menu-row ${styles.option}`}
          onClick={() => onChoose(translation)}
        >
          <span className={styles.abbrev}>{translation.abbrev}</span>
          <span className={`qm-one-line ${styles.name}`}>{translation.name}</span>
          <CheckIcon size={14} className={styles.check} />
        </button>
      ))}
    </div>,
    document.body,
  );
}
