import { useState } from "react";
import { ToastContainer } from "../ui/ToastContainer";
import { pushToast } from "../ui/toasts";
import { ErrorBoundary } from "./ErrorBoundary";

/** A window that can be broken, for the tests of the error screen. */
export function ErrorStage() {
  return (
    <ErrorBoundary>
      <FragileWindow />
    </ErrorBoundary>
  );
}

function FragileWindow() {
  const [notes, setNotes] = useState(0);
  if (notes === 2) throw new Error("Two notes are too many");
  const open = () => {
    pushToast({ kind: "info", message: `Opened note ${notes + 1}`, timeoutMs: 0 });
    setNotes(notes + 1);
  };
  return (
    <>
      <button type="button" onClick={open}>
        Open a note
      </button>
      <output>{notes} open</output>
      <ToastContainer />
    </>
  );
}
