import { Component, type ErrorInfo, type ReactNode } from "react";
import { errorText } from "../ui/error-text";
import styles from "./ErrorBoundary.module.css";

interface ErrorBoundaryProps {
  children: ReactNode;
}

interface ErrorBoundaryState {
  /** In a record of its own, as anything can be thrown, `null` too. */
  failure: { error: unknown } | null;
}

/** Shows the error screen in place of a window that could not be drawn. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { failure: null };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error("[ErrorBoundary]", error, componentStack);
  }

  override render(): ReactNode {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <ErrorScreen error={failure.error} onContinue={() => this.setState({ failure: null })} />
    );
  }
}

const STACK_LINES = 6;

function ErrorScreen({ error, onContinue }: { error: unknown; onContinue: () => void }) {
  const stack = error instanceof Error ? error.stack?.split("\n").slice(0, STACK_LINES) : null;

  return (
    <div className={styles.screen} role="alert">
      <div className={styles.content}>
        <h1 className={styles.heading}>Something went wrong.</h1>
        <p className={styles.explanation}>
          Quillmarsh hit an error it couldn't recover from. Your work on disk is unaffected — reload
          to continue. If this keeps happening, copy the details below and send them via Help &gt;
          Send feedback.
        </p>
        <pre className={styles.details}>{[errorText(error), ...(stack ?? [])].join("\n")}</pre>
        <div className={styles.actions}>
          <button
            type="button"
            className="qm-button qm-button-primary"
            onClick={() => location.reload()}
          >
            Reload
          </button>
          <button type="button" className="qm-button" onClick={onContinue}>
            Try to continue
          </button>
        </div>
      </div>
    </div>
  );
}
