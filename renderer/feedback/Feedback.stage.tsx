import type { ComponentProps } from "react";
import { ToastContainer } from "../ui/ToastContainer";
import { FeedbackModal } from "./FeedbackModal";

/** The dialog with the window's toasts, for its tests. */
export function FeedbackStage(props: ComponentProps<typeof FeedbackModal>) {
  return (
    <>
      <FeedbackModal {...props} />
      <ToastContainer />
    </>
  );
}
