import { useEffect } from "react";
import { ToastContainer } from "./ToastContainer";
import { pushToast } from "./toasts";

interface ToastStageProps {
  messages: string[];
  onPageClick: () => void;
}

/** Toasts over a page that can be clicked, for their tests. Each has an action, which fails. */
export function ToastStage({ messages, onPageClick }: ToastStageProps) {
  useEffect(() => {
    for (const message of messages) {
      pushToast({ kind: "info", message, actionLabel: "Undo", onAction: fail, timeoutMs: 0 });
    }
  }, [messages]);
  return (
    <>
      <button type="button" style={{ width: "100%", height: "100%" }} onClick={onPageClick}>
        Page
      </button>
      <ToastContainer />
    </>
  );
}

function fail(): never {
  throw new Error("Nothing to undo");
}
