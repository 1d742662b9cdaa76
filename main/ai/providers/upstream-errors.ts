/*
 * Turns a failed answer of a model provider into one sentence that a person can act on. The
 * failure's own text is read from the body, the base URL tells whether OpenAI or OpenRouter was
 * asked, and the checks then run from the most telling status down to a plain report. The first
 * check that fits returns, so their order matters.
 */
import { AI_HOSTS } from "../../../shared/ai/hosts";
import { findFailureText, parseFailure } from "./fields";

/** Says what went wrong with a request of the chat-completions protocol, and what to do about it. */
export function friendlyUpstreamError(
  status: number,
  body: string,
  baseUrl: string,
  model: string,
): string {
  const message = findFailureText(parseFailure(body));
  // Stands in where the body yields no message. The cut keeps a long body, such as a whole page,
  // from filling the chat.
  const excerpt = body.slice(0, 400);
  const isOpenAi = leadsTo(AI_HOSTS.openai, baseUrl);
  const isOpenRouter = leadsTo(AI_HOSTS.openRouter, baseUrl);
  const hasPrefix = model.includes("/");

  // Comes before the checks that look for words, so a 401 whose message speaks of billing is still
  // about the key.
  if (status === 401) {
    return "The provider rejected your API key (401). Double-check that you pasted the full key and that it matches the endpoint URL — an OpenAI key won't work against OpenRouter, and vice versa.";
  }
  if (status === 400 && /model/i.test(message)) {
    if (isOpenAi && hasPrefix) {
      return `OpenAI returned 400 for model "${model}" — that's an OpenRouter-style id (with a "/" separator). On OpenAI direct, use a bare id like "gpt-4o-mini" or "gpt-4o".`;
    }
    if (isOpenRouter && !hasPrefix) {
      return `OpenRouter returned 400 for model "${model}" — OpenRouter uses "<provider>/<model>". Try "openai/gpt-4o-mini" or "anthropic/claude-sonnet-4-6".`;
    }
    return `The provider rejected model "${model}" (400): ${message}. Open Settings → AI and pick a different model, or check the docs for valid ids on this endpoint.`;
  }
  // The dot stands for any one character: `model.not` fits "model_not_found" as well as "model not
  // found". The body is searched whole, since the telling word may be in the code and not in the
  // message.
  if (status === 404 && (body.includes(model) || /this.+model|model.not|not exist/i.test(body))) {
    if (isOpenAi && hasPrefix) {
      return `OpenAI doesn't recognize model "${model}". You're pointed at ${AI_HOSTS.openai}, which uses bare model ids — try "gpt-4o-mini" or "gpt-4o" (without the "openai/" prefix).`;
    }
    if (isOpenRouter && !hasPrefix) {
      return `OpenRouter doesn't recognize model "${model}". OpenRouter uses "<provider>/<model>" — try "openai/gpt-4o-mini" or "anthropic/claude-sonnet-4-6".`;
    }
    // Asked after the hosts: at OpenRouter, "local" has no slash and has already got the hint
    // about the form of ids.
    if (model === "local") {
      return 'The chat sent the placeholder model id "local" instead of a real one. Open Settings → AI and set a default model (e.g. "gpt-4o-mini" for OpenAI, "openai/gpt-4o-mini" for OpenRouter). If you already did, restart the app.';
    }
    return describeUnknownModel(model);
  }
  if (status === 429) {
    return "The provider is rate-limiting your account (429). Wait a minute and try again, or check that the key has billing / credits attached on the provider's dashboard.";
  }
  // What is too large for a free plan isn't unpaid, though Groq tells there where one can pay for more.
  if (status === 402 || (status !== 413 && /quota|credit|billing/i.test(message))) {
    return `The provider returned a billing error: ${message || excerpt}. Check that the account behind this key has credits / an active subscription.`;
  }
  const said = message || excerpt;
  // With nothing said, the colon goes too: a 500 with an empty body gives "Provider returned 500".
  return `Provider returned ${status}${said && `: ${said}`}`;
}

export function describeUnknownModel(model: string): string {
  return `The provider doesn't recognize model "${model}". Open Settings → AI and pick a different default model.`;
}

/** Whether a base URL names this host, with or without the scheme before it. */
function leadsTo(host: string, baseUrl: string): boolean {
  const address = baseUrl.replace(/^.*?\/\//, "");
  return address === host || address.startsWith(`${host}/`);
}
