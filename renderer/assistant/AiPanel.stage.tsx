import { useEffect } from "react";
import type { BibleBook, TranslationInfo } from "../../shared/bible/records";
import { api } from "../api";
import { currentSettings } from "../stores/settings";
import { Store } from "../stores/store";
import { copyToClipboard } from "../ui/clipboard";
import { AiPanel } from "./AiPanel";
import { Chat } from "./chat";
import { LocalEngineStore } from "./local-engine";
import { readChosenModel } from "./models";
import { createNoteInsertionService } from "./note-insertion";

const engine = new LocalEngineStore(api.llama);
const chat = new Chat({
  backEnd: api.ai,
  getModel: () => readChosenModel(currentSettings(), engine.getState()),
  getSurroundings: () => ({
    studyRoot: null,
    note: null,
    cursor: null,
    inGraphView: false,
    translations: [],
    activeTranslation: "kjv",
  }),
  saveTyped: async () => {},
  appendToNote: async () => {},
  nextFrame: (callback) => requestAnimationFrame(callback),
});
const noteActions = createNoteInsertionService({
  getEditor: () => null,
  getActivePath: () => null,
  appendToNote: async () => {},
  copyText: copyToClipboard,
});
const translations = new Store<readonly TranslationInfo[]>([]);
const wantsFocus = new Store(true);
const loadTranslations = () => {};

/** The panel and its chat without the window around them. */
export function AiPanelStage({ books }: { books: readonly BibleBook[] }) {
  useEffect(() => api.ai.onEvent(chat.hear), []);
  return (
    <div style={{ display: "flex", height: "100vh" }}>
      <AiPanel
        {...{ chat, engine, translations, loadTranslations, books, noteActions, wantsFocus }}
        noteName={null}
        inGraphView={false}
        onOpenSettings={undefined}
      />
    </div>
  );
}
