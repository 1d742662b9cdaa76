import { Modal } from "../dialogs/Modal";
import { paletteForTheme } from "../ui/palette";
import { ToastContainer } from "../ui/ToastContainer";
import { useResolvedTheme } from "../ui/useResolvedTheme";
import { RemoteProvidersSection } from "./RemoteProvidersSection";

/** The remote providers on paper, for their tests, until the pane of the assistant holds them. */
export function ProvidersStage() {
  const palette = paletteForTheme(useResolvedTheme());
  return (
    <>
      <Modal open onClose={() => {}} ariaLabel="AI" palette={palette} topPad="0px">
        <div style={{ width: 740, padding: 32, overflowY: "auto", containerType: "inline-size" }}>
          <RemoteProvidersSection />
        </div>
      </Modal>
      <ToastContainer />
    </>
  );
}
