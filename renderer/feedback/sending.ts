import { FEEDBACK_URL } from "../../shared/deployment";
import { type FeedbackPayload, mailAddress } from "./feedback";

/** How a message went: received, refused with a reason, or nobody was there to take it. */
export type Outcome =
  { phase: "sent" } | { phase: "error"; message: string } | { phase: "mailto-fallback" };

/** Sends a message to the makers. If their server can't be reached, a mail is begun instead. */
export async function sendFeedback(payload: FeedbackPayload): Promise<Outcome> {
  const response = await fetch(FEEDBACK_URL, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    credentials: "omit",
    body: JSON.stringify(payload),
  }).catch(() => null);
  if (!response || response.status === 502 || response.status === 503) {
    beginMail(payload);
    return { phase: "mailto-fallback" };
  }
  if (response.ok) return { phase: "sent" };
  const answer = await response.json().catch(() => null);
  const reason = typeof answer?.error === "string" && answer.error;
  return { phase: "error", message: `Couldn’t send (${reason || response.status}).` };
}

/** Opened like any link of the page, which the system's mail program then takes. */
function beginMail(payload: FeedbackPayload): void {
  const link = document.createElement("a");
  link.href = mailAddress(payload);
  link.target = "_blank"; // else the page would go there itself
  link.rel = "noreferrer";
  link.click();
}
