import { followThemeMark } from "../../ui/useResolvedTheme";
import { pageAddress } from "../page-address";
import { findDuration } from "./find-duration";
import { findPeaks, getLiveBuffer, leavePeaks, loadPeaks, PEAK_BUCKETS } from "./peaks";
import "./player.css";
import { getAudioContext, getOrCreateAnalyser } from "./sound";
import { drawWave, type WaveColors } from "./wave";

const SPEEDS = [1, 1.25, 1.5, 2];
const KEY_STEP_SECONDS = 5;

const playGlyph =
  '<svg width="11" height="11" viewBox="0 0 11 11" fill="currentColor" aria-hidden="true"><path d="M2.4 1.1c0-.5.5-.8.9-.5l6.3 4.4c.4.2.4.8 0 1L3.3 10.4c-.4.3-.9 0-.9-.5z"/></svg>';
const pauseGlyph =
  '<svg width="11" height="11" viewBox="0 0 11 11" fill="currentColor" aria-hidden="true"><rect x="1.8" y="1" width="2.6" height="9" rx=".7"/><rect x="6.6" y="1" width="2.6" height="9" rx=".7"/></svg>';

const teardowns = new WeakMap<Element, () => void>();

/**
 * A player for a recording: its loudness from beginning to end, in which a press jumps. Whoever takes
 * it from the page ends it with `destroyWaveformAudioPlayer`.
 */
export function createWaveformAudioPlayer(url: string, label: string): HTMLElement {
  const player = new WaveformPlayer(url, label);
  teardowns.set(player.root, player.destroy);
  return player.root;
}

/** Ends a player and releases its file. Any other element is left alone. */
export function destroyWaveformAudioPlayer(root: Element): void {
  teardowns.get(root)?.();
  teardowns.delete(root);
}

/** Like "1:05" or "1:00:00". */
export function formatTime(seconds: number): string {
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.floor(seconds) : 0;
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  const rest = `${whole % 60}`.padStart(2, "0");
  return hours > 0 ? `${hours}:${`${minutes}`.padStart(2, "0")}:${rest}` : `${minutes}:${rest}`;
}

class WaveformPlayer {
  readonly root = makeSpan("cm-audio-waveform");
  #url: string;
  #play = makeButton("cm-audio-waveform-play", "Play");
  #wave = makeSpan("cm-audio-waveform-wave");
  #canvas = document.createElement("canvas");
  #time = makeSpan("cm-audio-waveform-time");
  #elapsed = makeSpan("cm-audio-waveform-time-elapsed", "0:00");
  #duration = makeSpan("cm-audio-waveform-time-duration", "0:00");
  #speed = makeButton("cm-audio-waveform-speed", "Playback speed");
  #audio = document.createElement("audio");
  #fallback: HTMLAudioElement | null = null;

  #peaks: readonly number[] | null;
  #hasFailed = false;
  #hover: number | null = null;
  #speedIndex = 0;
  #analyser: AnalyserNode | null = null;
  #samples = new Uint8Array(128);
  #level = 0;
  /** While it looks for the duration, the player stands at no place that means anything. */
  #isFindingDuration = false;

  #createdAt = performance.now();
  #frame = 0;
  #isInView = false;
  #isDestroyed = false;
  #sizes = new ResizeObserver(() => this.#redraw());
  #sight = new IntersectionObserver((entries) => {
    this.#isInView = entries.at(-1)?.isIntersecting ?? false;
    this.#redraw();
  });

  #endTheme = followThemeMark(() => this.#redraw());

  constructor(url: string, label: string) {
    this.#url = url;
    this.#peaks = findPeaks(url);
    this.root.role = "group";
    this.root.ariaLabel = label;
    this.#play.innerHTML = playGlyph;
    this.#canvas.className = "cm-audio-waveform-canvas";
    this.#wave.append(this.#canvas);
    this.#time.append(this.#elapsed, makeSpan("cm-audio-waveform-time-sep", "/"), this.#duration);
    this.#speed.textContent = "1×";
    this.#audio.preload = "metadata";
    this.#audio.hidden = true;
    this.#audio.src = pageAddress(url);
    this.root.append(this.#play, this.#wave, this.#time, this.#speed, this.#audio);

    this.#listenToControls();
    this.#listenToSound();
    this.#sizes.observe(this.#canvas);
    this.#sight.observe(this.root);
    if (!this.#peaks) this.#load();
  }

  destroy = (): void => {
    this.#isDestroyed = true;
    cancelAnimationFrame(this.#frame);
    this.#sizes.disconnect();
    this.#sight.disconnect();
    this.#endTheme();
    leavePeaks(this.#url, this.root);
    release(this.#audio);
    if (this.#fallback) release(this.#fallback);
  };

  #load(): void {
    loadPeaks(this.#url, this.root).then(
      (peaks) => {
        this.#peaks = peaks;
        this.#redraw();
      },
      () => {
        if (!this.#isDestroyed) this.#fail();
      },
    );
  }

  #fail(): void {
    this.#hasFailed = true;
    this.root.classList.add("cm-audio-waveform-failed");
    this.#redraw();
  }

  #listenToControls(): void {
    this.#play.addEventListener("click", () => this.#togglePlaying());
    this.#speed.addEventListener("click", () => {
      this.#speedIndex = (this.#speedIndex + 1) % SPEEDS.length;
      const speed = SPEEDS[this.#speedIndex] ?? 1;
      this.#audio.playbackRate = speed;
      this.#speed.textContent = `${speed}×`;
    });

    // Who listens while writing goes on writing, and a drag along the wave selects no text.
    this.root.addEventListener("mousedown", (event) => {
      if (event.target === this.#fallback) event.stopPropagation();
      else if (event.button === 0) event.preventDefault();
    });
    this.root.addEventListener("keydown", (event) => this.#hearKey(event));
    const wave = this.#wave;
    wave.addEventListener("pointerdown", (event) => {
      if (event.button !== 0) return;
      wave.setPointerCapture(event.pointerId);
      this.#seekTo(event);
    });
    wave.addEventListener("pointermove", (event) => {
      this.#hover = this.#shareOf(event);
      if (wave.hasPointerCapture(event.pointerId)) this.#seekTo(event);
      this.#redraw();
    });
    wave.addEventListener("pointerleave", () => {
      this.#hover = null;
      this.#redraw();
    });
  }

  /** The keys of a focused button are its own, not the text's around it. */
  #hearKey(event: KeyboardEvent): void {
    if (event.ctrlKey || event.metaKey || event.altKey || event.key === "Escape") return;
    event.stopPropagation();
    const step = { ArrowLeft: -KEY_STEP_SECONDS, ArrowRight: KEY_STEP_SECONDS }[event.key];
    if (step === undefined || this.#knownDuration === null || this.#fallback) return;
    event.preventDefault();
    this.#jumpTo(Math.min(Math.max(this.#audio.currentTime + step, 0), this.#knownDuration));
  }

  #listenToSound(): void {
    const audio = this.#audio;
    const showState = () => {
      const isPlaying = !audio.paused && !audio.ended;
      this.#play.innerHTML = isPlaying ? pauseGlyph : playGlyph;
      this.#play.ariaLabel = isPlaying ? "Pause" : "Play";
      this.root.classList.toggle("cm-audio-waveform-playing", isPlaying);
      this.#redraw();
    };
    for (const event of ["play", "playing", "pause", "ended"]) {
      audio.addEventListener(event, showState);
    }
    audio.addEventListener("timeupdate", () => this.#showTime());
    audio.addEventListener("loadedmetadata", async () => {
      this.#isFindingDuration = true;
      await findDuration(audio);
      this.#isFindingDuration = false;
      this.#showTime();
    });
  }

  get #knownDuration(): number | null {
    const { duration } = this.#audio;
    return Number.isFinite(duration) && duration > 0 ? duration : null;
  }

  #togglePlaying(): void {
    if (!this.#audio.paused) {
      this.#audio.pause();
      return;
    }
    try {
      const context = getAudioContext();
      if (context.state === "suspended") void context.resume();
      this.#analyser ??= getOrCreateAnalyser(this.#audio);
    } catch {
      // It plays all the same, and the waveform stands still.
    }
    this.#audio.play().catch((error: DOMException) => {
      // Paused again before it had begun.
      if (error.name !== "AbortError" && !this.#isDestroyed) this.#mountFallback();
    });
  }

  /** The browser's own control may tell why it can't be played. */
  #mountFallback(): void {
    if (this.#fallback) return;
    this.#fail();
    const fallback = document.createElement("audio");
    fallback.className = "cm-audio-waveform-native";
    fallback.controls = true;
    fallback.preload = "metadata";
    fallback.src = pageAddress(this.#url);
    this.#fallback = fallback;
    release(this.#audio);
    for (const part of [this.#play, this.#wave, this.#time, this.#speed]) part.hidden = true;
    this.root.append(fallback);
  }

  #shareOf({ clientX }: PointerEvent): number {
    const { left, width } = this.#wave.getBoundingClientRect();
    return width > 0 ? Math.min(Math.max((clientX - left) / width, 0), 1) : 0;
  }

  #seekTo(event: PointerEvent): void {
    const duration = this.#knownDuration;
    if (duration !== null) this.#jumpTo(this.#shareOf(event) * duration);
  }

  #jumpTo(seconds: number): void {
    this.#audio.currentTime = seconds;
    this.#showTime();
  }

  #showTime(): void {
    if (this.#isFindingDuration) return;
    this.#elapsed.textContent = formatTime(this.#audio.currentTime);
    this.#duration.textContent = formatTime(this.#audio.duration);
    this.#redraw();
  }

  /** Nothing is drawn that nobody sees: then the next look at it draws. */
  #redraw(): void {
    if (this.#frame !== 0 || this.#isDestroyed || !this.#isInView || this.#fallback) return;
    this.#frame = requestAnimationFrame((clock) => {
      this.#frame = 0;
      this.#draw(clock);
    });
  }

  #draw(clock: number): void {
    const { clientWidth: width, clientHeight: height } = this.#canvas;
    const context = this.#canvas.getContext("2d");
    if (width === 0 || height === 0 || !context) return;
    const ratio = devicePixelRatio || 1;
    const [pixelWidth, pixelHeight] = [width, height].map((size) =>
      Math.max(1, Math.floor(size * ratio)),
    ) as [number, number];
    if (this.#canvas.width !== pixelWidth) this.#canvas.width = pixelWidth;
    if (this.#canvas.height !== pixelHeight) this.#canvas.height = pixelHeight;
    context.setTransform(ratio, 0, 0, ratio, 0, 0);

    const isPlaying = !this.#audio.paused;
    const duration = this.#isFindingDuration ? null : this.#knownDuration;
    const progress = duration === null ? null : this.#audio.currentTime / duration;
    this.#measureLevel(progress);
    const heights = this.#findHeights();
    drawWave(
      context,
      width,
      height,
      { heights, progress, hover: this.#hover, level: isPlaying ? this.#level : 0, clock },
      readColors(this.root),
    );
    if (isPlaying || heights.kind === "loading" || this.#level > 0.005) this.#redraw();
  }

  #findHeights() {
    if (this.#peaks) return { kind: "peaks" as const, peaks: this.#peaks };
    if (this.#hasFailed) return { kind: "heard" as const, heard: getLiveBuffer(this.#url) };
    return { kind: "loading" as const, seconds: (performance.now() - this.#createdAt) / 1000 };
  }

  #measureLevel(progress: number | null): void {
    if (!this.#analyser || this.#audio.paused) {
      this.#level *= 0.82;
      return;
    }
    this.#analyser.getByteTimeDomainData(this.#samples);
    const squares = this.#samples.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0);
    const loudness = Math.min(1, (3.2 * Math.sqrt(squares / this.#samples.length)) ** 0.85);
    this.#level = 0.55 * this.#level + 0.45 * loudness;
    if (progress === null) return;
    const heard = getLiveBuffer(this.#url);
    const place = Math.min(Math.max(Math.floor(progress * PEAK_BUCKETS), 0), PEAK_BUCKETS - 1);
    heard[place] = Math.max(heard[place] ?? 0, loudness ** 0.7);
  }
}

/** At each frame, so that another theme shows at once. */
function readColors(root: Element): WaveColors {
  const style = getComputedStyle(root);
  const read = (name: string, otherwise: string) =>
    style.getPropertyValue(`--cm-wave-${name}`).trim() || otherwise;
  return {
    played: read("played", "rgba(237,227,211,0.95)"),
    unplayed: read("unplayed", "rgba(237,227,211,0.18)"),
    hover: read("hover", "rgba(237,227,211,0.45)"),
    loading: read("loading", "rgba(237,227,211,0.16)"),
  };
}

/** Stops the sound, and lets go of its file: one that is deleted must not go on. */
function release(audio: HTMLAudioElement): void {
  audio.pause();
  audio.removeAttribute("src");
  audio.load();
}

function makeSpan(className: string, text = ""): HTMLSpanElement {
  const span = document.createElement("span");
  span.className = className;
  span.textContent = text;
  return span;
}

function makeButton(className: string, name: string): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.className = className;
  button.ariaLabel = name;
  return button;
}
