interface TokenTrackerProps {
  /** What the model has read in its last turn. */
  usedTokens: number;
  outputTokens: number;
  maxTokens: number;
}

/** A thin line that tells how full the model's memory is. */
export function TokenTracker({ usedTokens, outputTokens, maxTokens }: TokenTrackerProps) {
  const ratio = Math.min(Math.max(usedTokens / maxTokens, 0), 1);
  const percent = Math.round(ratio * 100);
  const level = ratio >= 0.9 ? "danger" : ratio >= 0.75 ? "warning" : "normal";
  const [used, output, max] = [usedTokens, outputTokens, maxTokens].map((n) => n.toLocaleString());
  return (
    <div
      className="ai-tokens"
      data-level={level}
      title={`${used} prompt tokens + ${output} reply tokens. Max ${max} for this model.`}
    >
      <span className="ai-caps ai-faint">Tokens</span>
      <span className="ai-dot">·</span>
      <span className="ai-token-count">
        {formatTokenCount(usedTokens)} / {formatTokenCount(maxTokens)}
      </span>
      <span className="ai-token-bar">
        <span className="ai-token-fill" style={{ width: `${percent}%` }} />
      </span>
      <span className="ai-token-percent">{percent}%</span>
    </div>
  );
}

/** A count in few letters: "999", "1.3K", "12K". */
export function formatTokenCount(n: number): string {
  if (n < 1000) return String(n);
  return n < 10_000 ? `${(n / 1000).toFixed(1)}K` : `${Math.round(n / 1000)}K`;
}
