import { expect, test } from "vitest";
import { countReplyTokens } from "./reply-limits";

test.each([
  ["claude-sonnet-4-6", 16_384],
  ["anthropic/claude-opus-4.7", 16_384],
  ["claude-3-haiku-20240307", 4096], // refuses more
  ["o3-mini", 16_384],
  ["openai/gpt-5-mini", 16_384],
  ["gpt-4o", 4096],
  ["llama-3.3-70b-versatile", 4096],
  [undefined, 4096],
])("%s may reply with %i tokens", (model, tokens) => {
  expect(countReplyTokens(model)).toBe(tokens);
});
