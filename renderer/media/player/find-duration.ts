/** Behind the end of every recording. */
const FAR_AWAY_SECONDS = 1e101;

/**
 * A recording from the browser doesn't tell how long it is before one has been at its end. This goes
 * there and back, once its metadata are known. Resolves when the duration is found, or can't be.
 */
export function findDuration(medium: HTMLMediaElement): Promise<void> {
  if (medium.duration !== Number.POSITIVE_INFINITY) return Promise.resolve();
  return new Promise((resolve) => {
    const take = () => {
      if (!Number.isFinite(medium.duration)) return;
      medium.removeEventListener("durationchange", take);
      medium.currentTime = 0;
      resolve();
    };
    medium.addEventListener("durationchange", take);
    try {
      medium.currentTime = FAR_AWAY_SECONDS;
    } catch {
      medium.removeEventListener("durationchange", take);
      resolve();
    }
  });
}
