/*
 * Checks which sentence a person gets to read for a failed request, from its status, body, base
 * URL and model. The first table looks for a telling part of the sentence, enough to show which
 * branch was taken. The second compares the whole text, so that a reason or hint added at its end
 * would fail.
 */
import { expect, test } from "vitest";
import { friendlyUpstreamError } from "./upstream-errors";

const OPENAI = "https://api.openai.com";
const ROUTER = "https://openrouter.ai/api";
/**
 * Has the OpenAI host in its path, not as its host, so it has to count as neither of the two known
 * providers.
 */
const OTHER = "https://models.example/api.openai.com.evil";

/**
 * Without a code, `JSON.stringify` leaves the member out, and the body holds the message alone.
 */
const error = (message: string, code?: string) => JSON.stringify({ error: { message, code } });
const unknown = error("The model does not exist");

// The rows depend on the order of the checks: "billing" under 401 is still a rejected key, and
// "/billing" under 413 is no billing error. The last body is no JSON, so its word "model" does not
// count and the raw text is shown.
test.each<[number, string, string, string, string]>([
  [401, error("billing"), OPENAI, "gpt-4o", "The provider rejected your API key (401)."],
  [400, error("invalid Model"), OPENAI, "openai/gpt-4o", "that's an OpenRouter-style id"],
  [400, error("invalid model"), ROUTER, "gpt-4o", 'OpenRouter uses "<provider>/<model>"'],
  [400, error("bad model"), ROUTER, "a/b", 'rejected model "a/b" (400): bad model. Open Settings'],
  [404, unknown, OPENAI, "openai/gpt-4o", "You're pointed at api.openai.com, which uses bare"],
  [404, unknown, ROUTER, "gpt-4o", `OpenRouter doesn't recognize model "gpt-4o".`],
  [404, unknown, OTHER, "local", 'The chat sent the placeholder model id "local"'],
  [429, error("quota"), OPENAI, "gpt-4o", "is rate-limiting your account (429)"],
  [402, "Pay first", OTHER, "a", "a billing error: Pay first. Check"],
  [413, error("Too large. See /billing"), OTHER, "a", "Provider returned 413: Too large. See /b"],
  [400, `[${error("API key not valid.")}]`, OTHER, "a", "Provider returned 400: API key not"],
  [403, error("Out of credits"), OTHER, "a", "a billing error: Out of credits. Check"],
  [400, '{"message":"Invalid model: b"}', OTHER, "b", "(400): Invalid model: b. Open Settings"],
  [404, error("No endpoints found (Free model publication)"), ROUTER, "a/b", "404: No endpoints"],
  [400, "no model here", OTHER, "a", "Provider returned 400: no model here"],
])("%i %s from %s for %s", (status, body, baseUrl, model, text) => {
  expect(friendlyUpstreamError(status, body, baseUrl, model)).toContain(text);
});

/**
 * Spelled out again, not taken from `describeUnknownModel`, so that a change of the wording there
 * is noticed.
 */
const describeGone = (model: string) =>
  `The provider doesn't recognize model "${model}". Open Settings → AI and pick a different default model.`;

test.each<[number, string, string, string, string]>([
  [404, error("Nothing", "model_not_found"), OTHER, "a", describeGone("a")],
  [404, unknown, OPENAI, "gpt-4o-mini", describeGone("gpt-4o-mini")],
  [404, `[${error("models/a is not found. Call ListModels")}]`, OTHER, "a", describeGone("a")],
  [404, error("This is not a chat model"), OPENAI, "davinci-002", describeGone("davinci-002")],
  [404, error("No endpoints found for a/b."), ROUTER, "a/b", describeGone("a/b")],
  [404, unknown, ROUTER, "openai/gpt-4o", describeGone("openai/gpt-4o")],
  [500, "", OTHER, "a", "Provider returned 500"],
  [502, "x".repeat(500), OTHER, "a", `Provider returned 502: ${"x".repeat(400)}`],
])("%i %s from %s for %s: nothing follows the text", (status, body, baseUrl, model, text) => {
  expect(friendlyUpstreamError(status, body, baseUrl, model)).toBe(text);
});
