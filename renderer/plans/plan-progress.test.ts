import { beforeEach, expect, test, vi } from "vitest";
import {
  markDayComplete,
  progressKey,
  readPlanProgress,
  resetPlan,
  unmarkDayComplete,
} from "./plan-progress";

const stored = new Map<string, string>();
vi.stubGlobal("localStorage", {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
});
beforeEach(() => stored.clear());

/** Clicks on days, a minus for one that is unticked. */
function click(studyPath: string, ...days: number[]): void {
  for (const day of days) {
    if (day > 0) markDayComplete(studyPath, "plan", day);
    else unmarkDayComplete(studyPath, "plan", -day);
  }
}

test.each([
  ["in any order", [3, 1, 10, 2], [1, 2, 3, 10], 10],
  ["twice", [2, 2], [2], 2],
  ["and unticked: the highest day stays", [1, 2, 3, -3], [1, 2], 3],
  ["and all unticked", [1, -1], [], 1],
])("days ticked off %s", (_name, clicks, completedDays, lastDay) => {
  click("/study", ...clicks);
  expect(readPlanProgress("/study", "plan")).toMatchObject({ completedDays, lastDay });
});

test("each study has its own progress, which begins once", () => {
  click("/Ruth", 1);
  const { startedAt } = readPlanProgress("/Ruth", "plan") ?? {};
  expect(new Date(startedAt ?? "").toISOString()).toBe(startedAt);
  expect(readPlanProgress("/Jonah", "plan")).toBeNull();
  click("/Ruth", 2);
  expect(readPlanProgress("/Ruth", "plan")?.startedAt).toBe(startedAt);
  resetPlan("/Ruth", "plan");
  expect(stored.size).toBe(0);
});

test.each([
  "no JSON",
  "null",
  "[1, 2]",
  '{"completedDays": 3, "lastDay": 3, "startedAt": ""}',
  '{"completedDays": ["3"], "lastDay": 3, "startedAt": ""}',
])("%s counts as no progress, and the next click begins anew", (text) => {
  stored.set(progressKey("/study", "plan"), text);
  expect(readPlanProgress("/study", "plan")).toBeNull();
  click("/study", 4);
  expect(readPlanProgress("/study", "plan")).toMatchObject({ completedDays: [4], lastDay: 4 });
});
