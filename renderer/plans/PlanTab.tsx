import { PaneMessage } from "../workspace/panes/PaneMessage";
import { ReadingPlanPane } from "./ReadingPlanPane";
import { READING_PLANS } from "./reading-plans";

interface PlanTabProps {
  planId: string;
  studyPath: string;
  onOpenChapter: (book: string, chapter: number) => void;
}

/** The plan that a tab names. */
export function PlanTab({ planId, ...props }: PlanTabProps) {
  const plan = READING_PLANS.find(({ id }) => id === planId);
  if (!plan) return <PaneMessage>Unknown reading plan “{planId}”.</PaneMessage>;
  return <ReadingPlanPane key={planId} plan={plan} {...props} />;
}
