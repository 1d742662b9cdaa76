import { basename, stripDisplayExt } from "../../shared/paths";

/** Each with how many of it make the next one. */
const RELATIVE_UNITS = [
  { label: "sec", ms: 1000, limit: 60 },
  { label: "min", ms: 60_000, limit: 60 },
  { label: "hr", ms: 3_600_000, limit: 24 },
  { label: "day", ms: 86_400_000, limit: 30 },
  { label: "mo", ms: 30 * 86_400_000, limit: 12 },
];
const YEAR = { label: "yr", ms: 365 * 86_400_000 };

/**
 * How long ago a snapshot was taken: "2 mins ago". The exact age chooses the unit and is rounded
 * afterwards, so "60 secs ago" is right. The age of an API key is told in other words, on purpose.
 */
export function relativeTime(ts: string, now = Date.now()): string {
  const age = now - Date.parse(ts);
  if (Number.isNaN(age)) return ts;
  if (age < 30_000) return "just now";
  const { label, ms } = RELATIVE_UNITS.find(({ ms, limit }) => age / ms < limit) ?? YEAR;
  const count = Math.max(1, Math.round(age / ms));
  return `${count} ${label}${count === 1 ? "" : "s"} ago`;
}

export function formatTimestamp(ts: string): string {
  const time = new Date(ts);
  return Number.isNaN(time.getTime()) ? ts : time.toLocaleString();
}

/** What a snapshot is called as a note of its own: "Romans 8 (recovered 2026-05-03)". */
export function defaultNewName(notePath: string, ts: string): string {
  const time = new Date(ts);
  const parts = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  const day = parts.map((part) => String(part).padStart(2, "0")).join("-");
  const name = stripDisplayExt(basename(notePath));
  return `${name} (recovered ${Number.isNaN(time.getTime()) ? ts : day})`;
}
