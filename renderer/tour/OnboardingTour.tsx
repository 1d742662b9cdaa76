import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { keepFocusInside, useBorrowedFocus } from "../dialogs/Modal";
import { Sign } from "../ui/Sign";
import { useTopLayer } from "../ui/top-layer";
import { calculateTooltipPosition } from "./card-place";
import styles from "./OnboardingTour.module.css";
import { markOnboardingCompleted } from "./onboarding";
import { TOUR_STEPS, type TourStep, type TourStepId } from "./tour-steps";
import { useTargetEdges } from "./useTargetEdges";

interface OnboardingTourProps {
  open: boolean;
  onComplete: () => void;
  onSkip: () => void;
  /** Hears of each step that is shown, and may bring onto the screen what it lights. */
  onStepChange?: (id: TourStepId) => void;
}

/** Leads through the window, one lit element after another. It hears all keys while it shows. */
export function OnboardingTour({ open, ...props }: OnboardingTourProps) {
  return open && createPortal(<Tour {...props} />, document.body);
}

function Tour({ onComplete, onSkip, onStepChange }: Omit<OnboardingTourProps, "open">) {
  const [index, setIndex] = useState(0);
  const step = TOUR_STEPS[index] as TourStep;
  const reportStep = useEffectEvent((id: TourStepId) => onStepChange?.(id));
  useEffect(() => reportStep(step.id), [step.id]);

  function skip(): void {
    markOnboardingCompleted();
    onSkip();
  }
  function goOn(): void {
    if (index < TOUR_STEPS.length - 1) {
      setIndex(index + 1);
    } else {
      markOnboardingCompleted();
      onComplete();
    }
  }
  const goBack = () => setIndex(Math.max(index - 1, 0));

  const cardRef = useRef<HTMLDivElement>(null);
  useTopLayer({
    hearKey(event) {
      const card = cardRef.current;
      // What came onto the screen for a step may have taken the focus, and would get the letters.
      if (!card?.contains(document.activeElement)) {
        card?.querySelector<HTMLElement>("[data-autofocus]")?.focus();
      }
      if (event.key === "Tab") return keepFocusInside(event, card, null);
      const act = { Escape: skip, ArrowRight: goOn, " ": goOn, ArrowLeft: goBack }[event.key];
      if (!act) return;
      event.preventDefault();
      if (!event.repeat) act(); // a key that is held would run through all steps
    },
  });
  useBorrowedFocus(cardRef);

  return (
    <div className={styles.tour}>
      <button
        type="button"
        className={styles.ground}
        tabIndex={-1}
        aria-label="Skip the tour"
        onClick={skip}
      />
      <OnboardingStep
        {...step}
        cardRef={cardRef}
        number={index + 1}
        onNext={goOn}
        onBack={goBack}
        onSkip={skip}
      />
    </div>
  );
}

interface OnboardingStepProps extends TourStep {
  cardRef: RefObject<HTMLDivElement | null>;
  /** Counted from 1. */
  number: number;
  onNext: () => void;
  onBack: () => void;
  onSkip: () => void;
}

/** The light on what the step is about, and the card beside it. */
function OnboardingStep({
  title,
  description,
  targetSelector,
  cardRef,
  number,
  onNext,
  onBack,
  onSkip,
}: OnboardingStepProps) {
  const edges = useTargetEdges(targetSelector);
  const place = calculateTooltipPosition(edges, window);
  const count = TOUR_STEPS.length;
  const nextRef = useRef<HTMLButtonElement>(null);
  const progress = `${number} of ${count}`;
  return (
    <>
      {edges ? <div className={styles.spotlight} style={edges} /> : <div className={styles.veil} />}
      <div
        ref={cardRef}
        className={styles.card}
        role="dialog"
        aria-modal
        aria-label={`Onboarding step ${progress}: ${title}`}
        data-centered={place === "center" || undefined}
        style={place === "center" ? undefined : place}
      >
        <p className={`qm-label ${styles.progress}`}>Step {progress}</p>
        <div className={styles.bar} style={{ "--part": number / count } as CSSProperties} />
        <h2>{title}</h2>
        <p>{description}</p>
        <div className={styles.buttons}>
          <button
            type="button"
            className={styles.back}
            disabled={number === 1}
            onClick={() => {
              if (number === 2) nextRef.current?.focus(); // as this one is about to rest
              onBack();
            }}
          >
            <Sign kind="←" /> Back
          </button>
          <button type="button" onClick={onSkip}>
            Skip
          </button>
          <button
            ref={nextRef}
            type="button"
            className={styles.next}
            data-autofocus
            onClick={onNext}
          >
            {number < count ? (
              <>
                Next <Sign kind="→" />
              </>
            ) : (
              "Got it"
            )}
          </button>
        </div>
      </div>
    </>
  );
}
