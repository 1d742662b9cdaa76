import type { AppInfo } from "../../shared/app";
import { FEEDBACK_RECIPIENT } from "../../shared/deployment";

export interface FeedbackKind {
  id: "bug" | "feature" | "general";
  label: string;
  subjectPrefix: string;
  /** Of the message's field. */
  placeholder: string;
  /** What the person reads when it has been sent. */
  thanks: { title: string; text: string };
}

/** In the order in which they are offered. */
export const KINDS: readonly [FeedbackKind, ...FeedbackKind[]] = [
  {
    id: "bug",
    label: "Bug",
    subjectPrefix: "[Bug]",
    placeholder:
      "What went wrong? What were you trying to do, what happened instead, and how can we reproduce it?",
    thanks: {
      title: "Your report is on its way",
      text: "Thanks for flagging it — we read every bug report and usually follow up within a few days.",
    },
  },
  {
    id: "feature",
    label: "Idea",
    subjectPrefix: "[Feature]",
    placeholder: "What would you like Quillmarsh to do? What problem would it solve for you?",
    thanks: {
      title: "Your idea is on its way",
      text: "We read every idea that comes in. We can’t build them all, but the good ones often find their way into the roadmap.",
    },
  },
  {
    id: "general",
    label: "Note",
    subjectPrefix: "[Feedback]",
    placeholder: "Tell us anything — what works, what doesn’t, what you’d love to see.",
    thanks: {
      title: "Your message is on its way",
      text: "Thanks for writing. We read every note and try to reply when it matters.",
    },
  },
];

/** What the makers' server is sent. No text in it is empty. */
export interface FeedbackPayload {
  kind: FeedbackKind["id"];
  subject: string;
  message: string;
  replyTo?: string;
  /** Of a bug report alone. */
  diagnostics?: string;
}

export function defaultSubject({ subjectPrefix }: FeedbackKind): string {
  return `${subjectPrefix} `;
}

/** What a bug report tells of the machine. */
export function formatDiagnostics(info: AppInfo): string {
  const parts = {
    Shell: info.shellVersion,
    Browser: info.browserEngineVersion,
    Scripts: info.scriptEngineVersion,
  };
  return [
    `App: Quillmarsh ${info.version}`,
    `OS: ${info.platform} ${info.arch}`,
    Object.entries(parts)
      .map(([name, version]) => `${name}: ${version || "unknown"}`)
      .join(" · "),
  ].join("\n");
}

/** The same for people: in a mail, or wherever they paste it. */
export function buildBody({ message, replyTo, diagnostics }: FeedbackPayload): string {
  const parts = [message];
  if (replyTo) parts.push(`Reply-to: ${replyTo}`);
  if (diagnostics) parts.push(`— Diagnostics —\n${diagnostics}`);
  return parts.join("\n\n");
}

/** A link that begins a mail with the feedback in it. */
export function mailAddress(payload: FeedbackPayload): string {
  const subject = encodeURIComponent(payload.subject);
  return `mailto:${FEEDBACK_RECIPIENT}?subject=${subject}&body=${encodeURIComponent(buildBody(payload))}`;
}
