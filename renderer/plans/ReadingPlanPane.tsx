import { useLayoutEffect, useRef, useState } from "react";
import { useSecondPress } from "../ui/useSecondPress";
import {
  countDoneDays,
  markDayComplete,
  readPlanProgress,
  resetPlan,
  unmarkDayComplete,
} from "./plan-progress";
import styles from "./ReadingPlanPane.module.css";
import { formatRef, type PlanDay, type ReadingPlan } from "./reading-plans";

interface ReadingPlanPaneProps {
  plan: ReadingPlan;
  studyPath: string;
  onOpenChapter: (book: string, chapter: number) => void;
}

/** A plan with its days, to be ticked off and read. */
export function ReadingPlanPane({ plan, studyPath, onOpenChapter }: ReadingPlanPaneProps) {
  const [progress, setProgress] = useState(() => readPlanProgress(studyPath, plan.id));
  const doneCount = countDoneDays(plan, progress);
  const percent = Math.round((100 * doneCount) / plan.days.length);
  const isDone = ({ day }: PlanDay) => progress?.completedDays.includes(day) ?? false;

  const listRef = useRef<HTMLOListElement>(null);
  useLayoutEffect(() => {
    // One comes back for the next day.
    const next = listRef.current?.querySelector("li:not([data-done])");
    if (next?.previousElementSibling) next.scrollIntoView({ block: "center" });
  }, []);

  return (
    <div className={styles.pane}>
      <div className={styles.page}>
        <header>
          <p className="qm-label">Reading plan</p>
          <h1 className={styles.name}>{plan.name}</h1>
          <p className={styles.description}>{plan.description}</p>
          <div className={styles.progress}>
            <progress
              className={styles.bar}
              aria-label="Days done"
              value={doneCount}
              max={plan.days.length}
            />
            <span className={styles.count}>
              {doneCount} / {plan.days.length} · {percent}%
            </span>
            {progress && (
              <ResetButton
                onReset={() => {
                  resetPlan(studyPath, plan.id);
                  setProgress(null);
                }}
              />
            )}
          </div>
        </header>
        <ol ref={listRef} className={styles.days}>
          {plan.days.map((planDay) => (
            <DayRow
              key={planDay.day}
              planDay={planDay}
              isDone={isDone(planDay)}
              onToggle={() => {
                const change = isDone(planDay) ? unmarkDayComplete : markDayComplete;
                setProgress(change(studyPath, plan.id, planDay.day));
              }}
              onOpenChapter={(book, chapter) => {
                onOpenChapter(book, chapter);
                if (isDone(planDay)) return;
                setProgress(markDayComplete(studyPath, plan.id, planDay.day));
              }}
            />
          ))}
        </ol>
      </div>
    </div>
  );
}

/** Takes all ticks away at the second press, as nothing brings them back. */
function ResetButton({ onReset }: { onReset: () => void }) {
  const { isArmed, handlers } = useSecondPress(onReset);
  return (
    <button
      type="button"
      className={`qm-button ${styles.reset}`}
      data-armed={isArmed || undefined}
      {...handlers}
    >
      {isArmed ? "Confirm?" : "Reset"}
    </button>
  );
}

interface DayRowProps {
  planDay: PlanDay;
  isDone: boolean;
  onToggle: () => void;
  onOpenChapter: ReadingPlanPaneProps["onOpenChapter"];
}

function DayRow({ planDay: { day, label, refs }, isDone, onToggle, onOpenChapter }: DayRowProps) {
  return (
    <li className={styles.day} data-done={isDone || undefined}>
      <button
        type="button"
        className={styles.check}
        aria-label={`Mark day ${day} ${isDone ? "incomplete" : "complete"}`}
        onClick={onToggle}
      >
        {isDone && "✓"}
      </button>
      <div className={styles.reading}>
        <p className="qm-label">Day {day}</p>
        {label !== `Day ${day}` && <p className={styles.label}>{label}</p>}
      </div>
      <div className={styles.chapters}>
        {refs.map((ref) => (
          <button
            key={formatRef(ref)}
            type="button"
            className={styles.chapter}
            onClick={() => onOpenChapter(ref.book, ref.chapter)}
          >
            {formatRef(ref)}
          </button>
        ))}
      </div>
    </li>
  );
}
