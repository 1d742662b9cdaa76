import { type ReactNode, useState } from "react";
import { basename } from "../../shared/paths";
import { Modal } from "../dialogs/Modal";
import { errorText } from "../ui/error-text";
import { pushToast } from "../ui/toasts";
import styles from "./snapshot-dialogs.module.css";
import { defaultNewName } from "./snapshot-times";

interface RestoreQuestionProps {
  notePath: string;
  /** What it fails with is shown. The question closes in any case. */
  onRestore: () => Promise<void>;
  onClose: () => void;
}

export function RestoreQuestion({ notePath, onRestore, onClose }: RestoreQuestionProps) {
  const { isRunning, run } = useOneRun(onRestore);
  return (
    <SmallDialog
      title="Restore snapshot?"
      width={420}
      agreeLabel="Restore"
      isRunning={isRunning}
      onSubmit={() => void run().then(onClose)}
      onClose={onClose}
    >
      <p className={styles.text}>
        This will overwrite the current contents of <code>{basename(notePath)}</code>. A snapshot of
        the current state will be created first, so you can undo this.
      </p>
    </SmallDialog>
  );
}

interface SaveAsNewDialogProps {
  notePath: string;
  /** The snapshot's time. */
  ts: string;
  /** When it fails, the dialog says why and stays. */
  onSave: (name: string) => Promise<void>;
  onClose: () => void;
}

export function SaveAsNewDialog({ notePath, ts, onSave, onClose }: SaveAsNewDialogProps) {
  const [text, setText] = useState(() => defaultNewName(notePath, ts));
  const name = text.trim();
  const { isRunning, run } = useOneRun(() => onSave(name));

  async function submit() {
    if (name === "") pushToast({ kind: "warning", message: "Please enter a name" });
    else if (await run()) onClose();
  }

  return (
    <SmallDialog
      title="Save snapshot as new note"
      width={440}
      agreeLabel="Save"
      isRunning={isRunning}
      onSubmit={() => void submit()}
      onClose={onClose}
    >
      <p className={styles.text}>The new note will be created next to the original file.</p>
      <label className={styles.name}>
        New filename
        <input
          type="text"
          value={text}
          placeholder="New note name"
          spellCheck={false}
          autoComplete="off"
          data-autofocus
          onChange={({ target }) => setText(target.value)}
        />
      </label>
    </SmallDialog>
  );
}

interface SmallDialogProps {
  title: string;
  /** In px. */
  width: number;
  agreeLabel: string;
  isRunning: boolean;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
}

function SmallDialog(props: SmallDialogProps) {
  const { title, width, agreeLabel, isRunning, onSubmit, onClose, children } = props;
  return (
    <Modal open onClose={onClose} ariaLabel={title} align="center" isDark>
      <form
        className={styles.dialog}
        style={{ width }}
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        <h2 className={styles.title}>{title}</h2>
        {children}
        <footer className={styles.buttons}>
          <button type="button" className="qm-button" onClick={onClose}>
            Cancel
          </button>
          {/* A field above takes the focus before it. */}
          <button type="submit" className={styles.agree} disabled={isRunning} data-autofocus>
            {agreeLabel}
          </button>
        </footer>
      </form>
    </Modal>
  );
}

/** Runs something once at a time. `run` resolves whether it went well; else a toast says why not. */
function useOneRun(act: () => Promise<void>) {
  const [isRunning, setIsRunning] = useState(false);
  async function run(): Promise<boolean> {
    setIsRunning(true);
    try {
      await act();
      return true;
    } catch (error) {
      pushToast({ kind: "error", message: errorText(error) });
      return false;
    } finally {
      setIsRunning(false);
    }
  }
  return { isRunning, run };
}
