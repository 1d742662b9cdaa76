import { useThemeManager } from "../shell/useThemeManager";
import { useDeferredMutation } from "./deferred-mutation";
import { useSettings } from "./settings";

interface StoreStageProps {
  isNoteOpen: boolean;
  writeNote: (text: string) => Promise<void>;
}

/** Uses the stores as the window does, for their tests: two readers of the settings and a note. */
export function StoreStage({ isNoteOpen, writeNote }: StoreStageProps) {
  const { toggleTheme } = useThemeManager();
  const { settings, setSettings } = useSettings();
  const enlarge = () => setSettings({ ...settings, editorFontSize: settings.editorFontSize + 1 });
  return (
    <>
      <button type="button" onClick={toggleTheme}>
        Theme
      </button>
      <button type="button" onClick={enlarge}>
        Larger
      </button>
      <FontSize />
      {isNoteOpen && <Note writeNote={writeNote} />}
    </>
  );
}

function FontSize() {
  return <output>{useSettings().settings.editorFontSize}</output>;
}

function Note({ writeNote }: Pick<StoreStageProps, "writeNote">) {
  const { schedule } = useDeferredMutation({ debounceMs: 60_000, mutationFn: writeNote });
  return <input aria-label="Note" onChange={(event) => schedule(event.target.value)} />;
}
