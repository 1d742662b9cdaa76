export interface IntervalTaskOptions {
  /** Names the task in the log. */
  name: string;
  intervalMs: number;
  task: () => unknown;
  /** After so many failures in a row the task pauses until `resume`. */
  maxConsecutiveFailures?: number;
}

export interface IntervalTaskHandle {
  /** Ends the task for good. A run in progress finishes. */
  stop(): void;
  /** Lets a paused task run again with the next tick. */
  resume(): void;
  getStats(): IntervalTaskStats;
}

export interface IntervalTaskStats {
  running: boolean;
  paused: boolean;
  consecutiveFailures: number;
  /** How long the last finished run took; 0 before the first. */
  lastDurationMs: number;
}

/**
 * Runs a task again and again, first after one full interval, and never twice at once. The timer
 * alone doesn't keep the program alive.
 */
export function startIntervalTask({
  name,
  intervalMs,
  task,
  maxConsecutiveFailures = 3,
}: IntervalTaskOptions): IntervalTaskHandle {
  const stats = { running: false, paused: false, consecutiveFailures: 0, lastDurationMs: 0 };

  async function tick(): Promise<void> {
    if (stats.paused) return;
    if (stats.running) {
      console.warn(
        `[interval:${name}] skipping tick — previous run still in progress (last took ${stats.lastDurationMs}ms, interval ${intervalMs}ms)`,
      );
      return;
    }
    stats.running = true;
    const startedAt = Date.now();
    try {
      await task();
      stats.consecutiveFailures = 0;
    } catch (error) {
      stats.consecutiveFailures += 1;
      const failures = stats.consecutiveFailures;
      console.error(
        `[interval:${name}] task failed (${failures}/${maxConsecutiveFailures})`,
        error,
      );
      if (failures >= maxConsecutiveFailures) {
        stats.paused = true;
        console.warn(
          `[interval:${name}] paused after ${failures} consecutive failures; call resume() to retry`,
        );
      }
    }
    stats.lastDurationMs = Date.now() - startedAt;
    stats.running = false;
  }

  const timer = setInterval(tick, intervalMs);
  timer.unref();

  return {
    stop: () => clearInterval(timer),
    resume: () => {
      stats.paused = false;
      stats.consecutiveFailures = 0;
    },
    getStats: () => ({ ...stats }),
  };
}
