import { OnboardingTour } from "./OnboardingTour";

interface TourStageProps {
  open: boolean;
  onSkip: () => void;
  /** Puts what the first step explains onto the page. */
  hasTarget: boolean;
}

/** The tour above a note, for its tests. */
export function TourStage({ open, onSkip, hasTarget }: TourStageProps) {
  return (
    <>
      <textarea aria-label="Note" />
      {hasTarget && <div data-tour="notes-library" style={{ width: 100, height: 100 }} />}
      <OnboardingTour open={open} onComplete={() => {}} onSkip={onSkip} />
    </>
  );
}
