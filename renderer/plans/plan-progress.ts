import { Store } from "../stores/store";
import type { ReadingPlan } from "./reading-plans";

/** What a study has read of a plan. */
export interface PlanProgress {
  /** In ascending order. */
  completedDays: number[];
  /** The highest day ever ticked off: it never falls. */
  lastDay: number;
  /** When the record was made, in ISO 8601. */
  startedAt: string;
}

/** Another value after each change, for whoever shows the progress of plans. */
export const progressChanges = new Store({});

export function progressKey(studyPath: string, planId: string): string {
  return `quillmarsh:plan:${studyPath}:${planId}`;
}

/** `null` when nothing is stored, or nothing that makes sense. */
export function readPlanProgress(studyPath: string, planId: string): PlanProgress | null {
  try {
    const stored = JSON.parse(localStorage.getItem(progressKey(studyPath, planId)) ?? "null");
    return isProgress(stored) ? stored : null;
  } catch {
    return null;
  }
}

/** Nobody is told when the browser refuses: the days are ticked off until the plan's tab is left. */
function writePlanProgress(studyPath: string, planId: string, progress: PlanProgress): void {
  changeStorage(() =>
    localStorage.setItem(progressKey(studyPath, planId), JSON.stringify(progress)),
  );
}

export function resetPlan(studyPath: string, planId: string): void {
  changeStorage(() => localStorage.removeItem(progressKey(studyPath, planId)));
}

export function markDayComplete(studyPath: string, planId: string, day: number): PlanProgress {
  return changeProgress(studyPath, planId, ({ completedDays, lastDay, startedAt }) => ({
    completedDays: Array.from(new Set([...completedDays, day])).sort((a, b) => a - b),
    lastDay: Math.max(lastDay, day),
    startedAt,
  }));
}

export function unmarkDayComplete(studyPath: string, planId: string, day: number): PlanProgress {
  return changeProgress(studyPath, planId, (progress) => ({
    ...progress,
    completedDays: progress.completedDays.filter((other) => other !== day),
  }));
}

/** How many of a plan's days are done. */
export function countDoneDays({ days }: ReadingPlan, progress: PlanProgress | null): number {
  return days.filter(({ day }) => progress?.completedDays.includes(day)).length;
}

function changeProgress(
  studyPath: string,
  planId: string,
  change: (progress: PlanProgress) => PlanProgress,
): PlanProgress {
  const fresh = { completedDays: [], lastDay: 0, startedAt: new Date().toISOString() };
  const progress = change(readPlanProgress(studyPath, planId) ?? fresh);
  writePlanProgress(studyPath, planId, progress);
  return progress;
}

function changeStorage(change: () => void): void {
  try {
    change();
  } catch {
    return;
  }
  progressChanges.setState({});
}

function isProgress(value: unknown): value is PlanProgress {
  const { completedDays, lastDay, startedAt } = (value ?? {}) as Partial<PlanProgress>;
  return (
    Array.isArray(completedDays) &&
    completedDays.every(Number.isInteger) &&
    Number.isInteger(lastDay) &&
    typeof startedAt === "string"
  );
}
