import { ToastContainer } from "../ui/ToastContainer";
import { SettingsModal } from "./SettingsModal";

/** The settings with the toasts that they raise, for tests. */
export function SettingsStage() {
  return (
    <>
      <SettingsModal open onClose={() => {}} confirm={async () => true} />
      <ToastContainer />
    </>
  );
}
