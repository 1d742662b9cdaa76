/*
 * The player's strip of bars. Everything is measured in px of the page, whatever the screen's pixels.
 */

const BAR_WIDTH = 3;
const BAR_STEP = 4;
const RIPPLE_WIDTH = 0.07;

export interface WaveColors {
  played: string;
  unplayed: string;
  hover: string;
  loading: string;
}

interface WaveState {
  /** Until the recording's loudness is known, a band of light passes. */
  heights:
    | { kind: "loading"; seconds: number }
    | { kind: "peaks"; peaks: readonly number[] }
    /** Only what has been heard so far is known. */
    | { kind: "heard"; heard: Float32Array };
  /** From 0 to 1; `null` while the duration is unknown. */
  progress: number | null;
  /** Where the pointer is, from 0 to 1; `null` when it is elsewhere. */
  hover: number | null;
  /** How loud it is at the moment; 0 while nothing plays. */
  level: number;
  /** In ms, for what moves. */
  clock: number;
}

export function drawWave(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  state: WaveState,
  colors: WaveColors,
): void {
  const { heights, progress, hover, level, clock } = state;
  const baseline = Math.round(height * 0.67);
  const above = baseline - 1;
  const below = (height - baseline) * 0.92;
  const isLoading = heights.kind === "loading";
  const played = progress ?? 0;
  const count = Math.max(1, Math.floor(width / BAR_STEP));
  context.clearRect(0, 0, width, height);
  for (let i = 0; i < count; i++) {
    const place = (i + 0.5) / count;
    const hasRipple = !isLoading && level > 0.001 && played > 0;
    const ripple = hasRipple ? rippleAt(place - played, level, clock, i) : 0;
    const amplitude = clamp(barAmplitude(heights, i, count) + ripple, 0, 1);
    const up = Math.max(2, amplitude * above);
    const down = Math.max(2, amplitude * below);
    const barHeight = Math.min(up + down, height - 1);
    context.fillStyle = isLoading ? colors.loading : colors.unplayed;
    if (!isLoading && place <= played) context.fillStyle = colors.played;
    else if (!isLoading && hover !== null && place <= hover) context.fillStyle = colors.hover;
    context.beginPath();
    context.roundRect(i * BAR_STEP, baseline - up, BAR_WIDTH, barHeight, 1);
    context.fill();
  }
  if (progress === null) return;
  if (!isLoading) {
    const x = clamp(progress * width, 0, width - 1);
    context.fillStyle = colors.played;
    context.fillRect(Math.round(x) - 0.5, 0, 1, height);
    context.beginPath();
    context.moveTo(x, baseline);
    context.lineTo(x - 3, baseline + 3);
    context.lineTo(x + 3, baseline + 3);
    context.fill();
  }
  if (hover !== null) {
    context.fillStyle = colors.hover;
    context.fillRect(Math.round(clamp(hover * width, 0, width - 1)) - 0.5, 0, 1, height);
  }
}

/** How high a bar is, from 0 to 1. */
export function barAmplitude(heights: WaveState["heights"], i: number, count: number): number {
  const place = (i + 0.5) / count;
  switch (heights.kind) {
    case "peaks":
      return valueAt(heights.peaks, place);
    case "heard": {
      const heard = valueAt(heights.heard, place);
      return heard > 0.02 ? heard : placeholderAmp(i, count);
    }
    case "loading": {
      const { seconds } = heights;
      const light = ((0.6 * seconds) % 1.4) - 0.2;
      const wave = 0.18 * Math.sin(0.42 * i + 1.6 * seconds);
      return 0.28 + wave + 0.25 * Math.exp(-((5 * (place - light)) ** 2));
    }
  }
}

/** A low hill with a ripple, for what isn't known. */
function placeholderAmp(i: number, count: number): number {
  const place = count > 1 ? i / (count - 1) : 0;
  return Math.max(0.08, 0.14 + 0.16 * Math.sin(Math.PI * place) + 0.05 * Math.sin(0.42 * i));
}

/** What a player's sound adds to the bars around the place that is heard. */
function rippleAt(distance: number, level: number, clock: number, i: number): number {
  const pulse = 0.5 + 0.5 * Math.sin(0.018 * clock + 1.71 * i);
  const nearness = Math.exp(-(distance ** 2) / (2 * RIPPLE_WIDTH ** 2));
  return nearness * level * (0.55 + 0.45 * pulse) * 0.42;
}

function valueAt(values: ArrayLike<number>, place: number): number {
  return values[Math.min(Math.floor(place * values.length), values.length - 1)] ?? 0;
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}
