import { useState } from "react";
import { TooltipProvider } from "./TooltipProvider";

/** A page with things to point at, for the tips' tests. */
export function TooltipStage() {
  const [isDark, setIsDark] = useState(true);
  const [isOpen, setIsOpen] = useState(true);
  const corner = { position: "absolute", top: 4, height: 36 } as const;
  return (
    <>
      <button type="button" title="The way back" style={{ ...corner, left: 4 }}>
        Back
      </button>
      <button type="button" title={`Sermons/${"long/".repeat(60)}`} style={{ ...corner, right: 4 }}>
        Path
      </button>
      <div style={{ position: "absolute", top: 100, display: "grid", gap: 8 }}>
        <button
          type="button"
          title={isDark ? "To light" : "To dark"}
          onKeyDown={() => setIsDark(!isDark)}
        >
          <span>The</span> <span>theme</span>
        </button>
        {isOpen && (
          <fieldset title="/Study/Ruth.md">
            <button type="button" title="Close tab" onKeyDown={() => setIsOpen(false)}>
              Close
            </button>
            <span data-tooltip="">Quiet</span>
          </fieldset>
        )}
        <button type="button" aria-label="Only a name">
          Plain
        </button>
        <div style={{ height: 60, overflow: "auto" }}>
          <p title="A paragraph" style={{ height: 400 }}>
            Long
          </p>
        </div>
      </div>
      <TooltipProvider />
    </>
  );
}
