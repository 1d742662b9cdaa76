export type CalloutVariant = "note" | "insight" | "important" | "quote";

/** The first line of a callout, `> [!tip]- Title`. */
export interface CalloutHeader {
  keyword: string;
  variant: CalloutVariant;
  /** May be empty. */
  title: string;
  /** How many characters stand before the title. */
  prefixLen: number;
}

/** What stands between the ">" and the title. */
export const CALLOUT_MARK_RE = /^\[!([A-Za-z]+)\][-+]?\s*/;

const KEYWORDS: Record<CalloutVariant, string> = {
  note: "note info abstract summary tldr example",
  insight: "tip hint success check done question help faq",
  important: "important warning caution attention failure fail missing danger error bug todo",
  quote: "quote cite",
};

const VARIANT_MAP = new Map(
  Object.entries(KEYWORDS).flatMap(([variant, keywords]) =>
    keywords.split(" ").map((keyword) => [keyword, variant as CalloutVariant] as const),
  ),
);

/** Reads a line that begins with ">" in its first column; `null` when it begins no callout. */
export function parseCalloutHeader(line: string): CalloutHeader | null {
  const [quote = ""] = /^>\s*/.exec(line) ?? [];
  const [mark = "", keyword = ""] = CALLOUT_MARK_RE.exec(line.slice(quote.length)) ?? [];
  if (quote === "" || mark === "") return null;
  const variant = VARIANT_MAP.get(keyword.toLowerCase()) ?? "note";
  const prefixLen = quote.length + mark.length;
  return { keyword, variant, title: line.slice(prefixLen).trim(), prefixLen };
}

/** Whether a line goes on with the callout above it. */
export function isCalloutContinuation(line: string): boolean {
  return line.startsWith(">");
}

const LINE = 'fill="none" stroke="currentColor" stroke-linecap="round" stroke-linejoin="round"';

const ICONS: Record<CalloutVariant, string> = {
  note: `<g ${LINE} stroke-width="1.4"><circle cx="8" cy="8" r="6.3"/><path d="M8 7.4v3.7M8 4.9v.01" stroke-width="1.5"/></g>`,
  insight:
    '<path fill="currentColor" d="m8 1.2 2.1 4.4 4.8.6-3.5 3.3.9 4.8L8 11.9l-4.3 2.4.9-4.8L1.1 6.2l4.8-.6z"/>',
  important: `<g ${LINE} stroke-width="1.4"><path d="M8 2 14.6 13.6H1.4z"/><path d="M8 6.4v3.2M8 11.5v.01" stroke-width="1.5"/></g>`,
  quote:
    '<path fill="currentColor" d="M6.9 3.3C3.6 4.3 1.7 6.6 1.7 9.7c0 1.9 1.1 3.1 2.6 3.1s2.5-1.1 2.5-2.5S5.8 7.9 4.4 7.9c.2-1.4 1.2-2.5 2.9-3.2zm7 0C10.6 4.3 8.7 6.6 8.7 9.7c0 1.9 1.1 3.1 2.6 3.1s2.5-1.1 2.5-2.5-1-2.4-2.4-2.4c.2-1.4 1.2-2.5 2.9-3.2z"/>',
};

/** The variant's icon as SVG, in the colour of the text around it. */
export function getCalloutIconSvg(variant: CalloutVariant): string {
  return `<svg viewBox="0 0 16 16" aria-hidden="true">${ICONS[variant]}</svg>`;
}
