import { describeProvider, type RemoteProviderId } from "../../shared/ai/providers";
import type { ChosenModel } from "./models";

/** What the panel says while there is no conversation. */
export function EmptyState({ hasContext }: { hasContext: boolean }) {
  return (
    <section className="ai-welcome">
      <p className="ai-caps ai-faint">Assistant</p>
      <h2 className="ai-display">Ask anything.</h2>
      <p className="ai-lead">
        {hasContext
          ? "Summarise this note, draft a paragraph, find a verse — the model has the open page in front of it."
          : "Open a note to give the model a page to read, or simply ask a Bible question. The first reply takes a few seconds while the model loads."}
      </p>
      <hr className="ai-rule" />
      <h3 className="ai-caps">A note before we begin</h3>
      <p>
        This AI assists your study; it doesn’t do the studying for you. The reading, prayer, and
        wrestling with Scripture are yours. Use it to organise, search, and draft — never as a
        substitute for sitting with the Word.
      </p>
      <p>
        <b>Good at:</b> looking up verses, searching your notes, drafting outlines, simple edits.
      </p>
      <p>
        <b>Sometimes wrong:</b> long notes, multi-step changes, exact text matching, complex tool
        chaining. Local models are smaller than cloud ones — fast and private, sometimes mistaken.
      </p>
      <p>
        <b>Always verify</b> by looking at the actual note. The chat’s claim of what it did isn’t
        the same as what landed on disk.
      </p>
      <p className="ai-postscript">
        <span className="ai-caps">P.S.</span> Dear user in Christ — with brotherly love — don’t be
        lazy. Do the actual writing. The AI can scribble; only you can study.
      </p>
    </section>
  );
}

interface NoticeAction {
  label: string;
  onClick: () => void;
}

interface StatusStateProps {
  display: string;
  body: string;
  action?: NoticeAction | undefined;
  secondaryAction?: NoticeAction | undefined;
}

/** Why nobody can answer, and what helps. */
function StatusState({ display, body, action, secondaryAction }: StatusStateProps) {
  return (
    <section className="ai-status">
      <h2 className="ai-display">{display}</h2>
      <p className="ai-lead">{body}</p>
      {action && (
        <div className="ai-status-actions">
          <button type="button" className="ai-send" onClick={action.onClick}>
            <span className="ai-send-label">{action.label}</span>
            <span className="ai-arrow" aria-hidden="true">
              →
            </span>
          </button>
          {secondaryAction && (
            <button type="button" className="ai-text-btn" onClick={secondaryAction.onClick}>
              {secondaryAction.label}
            </button>
          )}
        </div>
      )}
    </section>
  );
}

interface ModelProblemProps {
  model: ChosenModel;
  /** One that could answer instead of the offline AI. */
  providerWithKey: RemoteProviderId | undefined;
  onOpenSettings: (() => void) | undefined;
  onSwitch: (provider: RemoteProviderId | "llama") => void;
}

/** Says why no model can answer, if so. */
export function ModelProblem(props: ModelProblemProps) {
  const { model, providerWithKey, onOpenSettings, onSwitch } = props;
  const openSettings = onOpenSettings && { label: "Open Settings", onClick: onOpenSettings };
  const ways = providerWithKey
    ? {
        action: {
          label: `Switch to ${describeProvider(providerWithKey).name}`,
          onClick: () => onSwitch(providerWithKey),
        },
        secondaryAction: openSettings,
      }
    : { action: openSettings };
  switch (model.problem) {
    case null:
      return null;
    case "no engine":
      return (
        <StatusState
          display="Offline."
          body="The local AI engine isn't bundled in this build yet. The chat sleeps until it lands. Store a provider's key in Settings → AI, or build the engine once with “npm run engines”."
          {...ways}
        />
      );
    case "no model":
      return (
        <StatusState
          display="Awaiting a model."
          body="Install one from Settings → AI to begin. Models run entirely on this machine — nothing leaves your computer."
          {...ways}
        />
      );
    case "no key":
      return (
        <StatusState
          display="No API key."
          body={`The current chat default is ${describeProvider(model.provider).kind}, but no key is saved for it. Switch to the offline model to keep chatting, or add a key in Settings → AI.`}
          action={{ label: "Switch to Local (offline)", onClick: () => onSwitch("llama") }}
          secondaryAction={openSettings}
        />
      );
  }
}

export function CompressingBanner() {
  return (
    <p className="ai-banner" role="status">
      <span className="ai-caps">Compressing</span>
      <span className="ai-dot">·</span>
      <em>Saving a summary of this chat and starting a fresh one…</em>
    </p>
  );
}

interface PreviousChatSummaryCardProps {
  summary: string;
  onDismiss: () => void;
}

/** What is left of a conversation that grew too long. */
export function PreviousChatSummaryCard({ summary, onDismiss }: PreviousChatSummaryCardProps) {
  return (
    <section className="ai-summary" aria-label="Previous chat — summary">
      <header>
        <span className="ai-caps">Previous chat — summary</span>
        <button
          type="button"
          className="ai-text-btn"
          aria-label="Dismiss previous chat summary"
          onClick={onDismiss}
        >
          Dismiss
        </button>
      </header>
      <p>{summary}</p>
    </section>
  );
}
