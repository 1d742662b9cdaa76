/** A tour that has changed gets another one, and shows once more to everybody. */
const CURRENT_ONBOARDING_VERSION = "2026-05-feature-tour";

/** What tells that the tour was finished, skipped or declined. */
export const FINISHED_TOUR = {
  "quillmarsh:onboardingCompleted": "true",
  "quillmarsh:onboardingVersion": CURRENT_ONBOARDING_VERSION,
};

export function hasCompletedOnboarding(): boolean {
  try {
    return Object.entries(FINISHED_TOUR).every(([key, value]) => localStorage[key] === value);
  } catch {
    return false; // the browser keeps nothing, so the tour is offered each time
  }
}

export function markOnboardingCompleted(): void {
  try {
    Object.assign(localStorage, FINISHED_TOUR);
  } catch {
    // Likewise.
  }
}
