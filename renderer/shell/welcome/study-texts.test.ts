import { afterEach, expect, test, vi } from "vitest";
import { formatLastOpened, tildefy } from "./study-texts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const NOW = new Date("2026-04-19T12:00:00").getTime();
/** In the words of whoever runs the test. */
const MARCH_5 = new Date("2026-03-05T12:00:00").toLocaleDateString(undefined, {
  month: "short",
  day: "numeric",
});

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ["in the future", -MINUTE, "1m ago"],
  ["30 seconds ago", MINUTE / 2, "1m ago"],
  ["59 minutes ago", 59 * MINUTE, "59m ago"],
  ["90 minutes ago", 90 * MINUTE, "1h ago"],
  ["29 days ago", 29 * DAY, "29d ago"],
  ["45 days ago", 45 * DAY, MARCH_5],
])("tells that a study was opened %s", (_name, elapsed, text) => {
  vi.useFakeTimers({ now: NOW });
  expect(formatLastOpened(NOW - elapsed)).toBe(text);
});

test.each([
  ["/Users/ann/Studies/Romans", "~/Studies/Romans"],
  ["/Users/ann", "~"],
  ["/Users/", "/Users/"],
  ["/home/ann/Romans", "/home/ann/Romans"],
])("shows %s as %s", (path, text) => {
  expect(tildefy(path)).toBe(text);
});
