import { type ReactNode, useEffect, useState } from "react";
import { api } from "../api";
import { CloseButton } from "../dialogs/CloseButton";
import { Modal } from "../dialogs/Modal";
import { type ModelModalProps, quietly } from "../local-models/ModelDialog";
import { usePartOfSettings } from "../stores/settings";
import { paletteForTheme } from "../ui/palette";
import { inSystemWords } from "../ui/platform";
import { useResolvedTheme } from "../ui/useResolvedTheme";
import { AboutPane } from "./AboutPane";
import { AiPane } from "./AiPane";
import { SectionHeading, type SelectOption } from "./controls";
import { HotkeysPane } from "./HotkeysPane";
import { type RecoveryInputs, RecoveryRow } from "./RecoveryRow";
import { RowPane } from "./RowPane";
import styles from "./SettingsModal.module.css";
import { TranscriptionPane } from "./TranscriptionPane";
import { SECTION_LABELS, type SettingsTab, TABS } from "./tabs";
import { askAhead } from "./useLocalEngine";

interface SettingsModalProps {
  open: boolean;
  onClose: () => void;
  /** Asks the person before a model is removed. */
  confirm: ModelModalProps["confirm"];
  /** For the recovery browser; left out without a study. */
  recovery?: RecoveryInputs;
}

/** Where a person sets the program up. There is nothing to save: each change counts at once. */
export function SettingsModal({ open, ...props }: SettingsModalProps) {
  const palette = paletteForTheme(useResolvedTheme());
  return (
    <Modal
      open={open}
      onClose={props.onClose}
      ariaLabel="Settings"
      align="center"
      palette={palette}
    >
      <SettingsPanes {...props} />
    </Modal>
  );
}

/** Begins on the first pane at each opening. */
function SettingsPanes({ onClose, ...inputs }: Omit<SettingsModalProps, "open">) {
  const [tab, setTab] = useState<SettingsTab>(TABS[0]);
  useEffect(() => {
    for (const engine of [api.llama, api.whisper]) quietly(askAhead(engine));
  }, []);
  const translations = useTranslationChoices();
  const section = SECTION_LABELS[tab.section];
  const rows = tab.rows && <RowPane rows={tab.rows} translations={translations} />;
  return (
    <div className={styles.settings}>
      <Rail activeTab={tab} onSelect={setTab} />
      <div className={styles.pane}>
        <header className={styles.header}>
          <p className="qm-label">
            {section} <span className={styles.dot}>·</span> {tab.label}
          </p>
          <CloseButton label="Close settings" tip="Close settings (Esc)" onClose={onClose} />
        </header>
        <WriteProblem />
        {/* Another pane begins at its top. */}
        <div key={tab.id} className={styles.body}>
          {tab.lede && (
            <SectionHeading
              kicker={section}
              title={tab.title ?? tab.label}
              lede={inSystemWords(tab.lede)}
            />
          )}
          {drawPane(tab.id, rows, inputs)}
        </div>
      </div>
    </div>
  );
}

function drawPane(
  id: string,
  rows: ReactNode,
  { confirm, recovery }: Pick<SettingsModalProps, "confirm" | "recovery">,
): ReactNode {
  switch (id) {
    case "files":
      return (
        <>
          {rows}
          <RecoveryRow inputs={recovery} />
        </>
      );
    case "transcription":
      return <TranscriptionPane confirm={confirm}>{rows}</TranscriptionPane>;
    case "ai":
      return <AiPane confirm={confirm}>{rows}</AiPane>;
    case "hotkeys":
      return <HotkeysPane />;
    case "about":
      return <AboutPane />;
    default:
      return rows;
  }
}

interface RailProps {
  activeTab: SettingsTab;
  onSelect: (tab: SettingsTab) => void;
}

function Rail({ activeTab, onSelect }: RailProps) {
  return (
    <nav className={styles.rail} aria-label="Settings">
      <p className="qm-label">Quillmarsh</p>
      <h1 className={styles.title}>Settings</h1>
      {Object.entries(SECTION_LABELS).map(([section, label]) => (
        <section key={section} aria-label={label}>
          <p className="qm-label">{label}</p>
          {TABS.filter((tab) => tab.section === section).map((tab) => (
            <button
              key={tab.id}
              type="button"
              className={styles.tab}
              aria-current={tab === activeTab || undefined}
              data-autofocus={tab === activeTab || undefined}
              onClick={() => onSelect(tab)}
            >
              {tab.label}
            </button>
          ))}
        </section>
      ))}
    </nav>
  );
}

/** Says that changes will be gone at the next start, and why. */
function WriteProblem() {
  const error = usePartOfSettings((state) => state.writeError);
  return (
    error && (
      <p className={styles.problem} role="alert">
        Your changes could not be saved: {error.message}
      </p>
    )
  );
}

const BUILT_IN: SelectOption = { value: "kjv", label: "KJV — King James Version" };

/** Those that the program knows this time; without an answer the one that is built in. */
function useTranslationChoices(): readonly SelectOption[] {
  const [choices, setChoices] = useState<SelectOption[]>([]);
  useEffect(() => {
    api.bible.listTranslations().then(
      (all) =>
        setChoices(
          all.map(({ id, abbrev, name }) => ({ value: id, label: `${abbrev} — ${name}` })),
        ),
      () => {}, // the built-in one can still be chosen
    );
  }, []);
  return choices.length > 0 ? choices : [BUILT_IN];
}
