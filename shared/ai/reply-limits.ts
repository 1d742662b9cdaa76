/** Room for several new notes in one call. Some services refuse a question for a reply that may be longer. */
const USUAL_REPLY_TOKENS = 4096;
/** What every model takes that may think at length first. */
export const MAX_REPLY_TOKENS = 16_384;

/** How many tokens a model's reply may have, its thoughts among them. */
export function countReplyTokens(model = ""): number {
  const canThink = isNewGenOpenAiModel(model) || /^claude-(?!3)/.test(readModelName(model));
  return canThink ? MAX_REPLY_TOKENS : USUAL_REPLY_TOKENS;
}

/** Newer models think before they answer: they take no temperature, and another name for the limit. */
export function isNewGenOpenAiModel(model: string): boolean {
  const name = readModelName(model);
  const generation = /^gpt-(\d+)/.exec(name)?.[1];
  return /^o\d/.test(name) || Number(generation) >= 5;
}

/** A model's own name. A router puts a prefix before it. */
export function readModelName(model: string): string {
  return model.slice(model.lastIndexOf("/") + 1).toLowerCase();
}
