import { pageAddress } from "../page-address";
import { getAudioContext } from "./sound";

/*
 * How loud a recording is from its beginning to its end: the heights of its waveform, from 0 to 1. They
 * are known by the attachment's address as long as the window lives.
 */

export const PEAK_BUCKETS = 240;

/** Decoded, an hour of sound takes more than a gigabyte. From here on only some places are. */
const LARGE_FILE_BYTES = 8 * 1024 * 1024;

const peakCache = new Map<string, number[]>();
/** What players have measured while they played. */
const livePeakCache = new Map<string, Float32Array>();

/** One waveform that is wanted, by however many players. */
interface Job {
  url: string;
  places: Set<Element>;
  peaks: Promise<number[]>;
  begin: () => void;
}

const jobs = new Map<string, Job>();
let isBusy = false;

export function findPeaks(url: string): number[] | null {
  return peakCache.get(url) ?? null;
}

export function getLiveBuffer(url: string): Float32Array {
  const buffer = livePeakCache.get(url) ?? new Float32Array(PEAK_BUCKETS);
  livePeakCache.set(url, buffer);
  return buffer;
}

/**
 * Reads the peaks of a recording for the player at `place`. One file is decoded at a time, the nearest
 * to the reader first, and each for all its players at once.
 */
export function loadPeaks(url: string, place: Element): Promise<number[]> {
  const job = jobs.get(url) ?? createJob(url);
  job.places.add(place);
  void Promise.resolve().then(beginNext); // once the others of the same note are known
  return job.peaks;
}

/** The player has gone. What nobody waits for is not begun. */
export function leavePeaks(url: string, place: Element): void {
  jobs.get(url)?.places.delete(place);
}

function createJob(url: string): Job {
  let begin = () => {};
  const peaks = new Promise<void>((resolve) => {
    begin = resolve;
  })
    .then(() => decodeAndStorePeaks(url))
    .finally(() => {
      jobs.delete(url);
      isBusy = false;
      beginNext();
    });
  const job = { url, places: new Set<Element>(), peaks, begin };
  jobs.set(url, job);
  return job;
}

function beginNext(): void {
  if (isBusy) return;
  let next: Job | null = null;
  let shortest = Number.POSITIVE_INFINITY;
  for (const job of jobs.values()) {
    if (job.places.size === 0) {
      jobs.delete(job.url);
      continue;
    }
    const distance = Math.min(...Array.from(job.places, distanceFromReader));
    if (distance >= shortest && next) continue;
    next = job;
    shortest = distance;
  }
  if (!next) return;
  isBusy = true;
  next.begin();
}

function distanceFromReader(place: Element): number {
  const { top, height } = place.getBoundingClientRect();
  // What has no size is hidden.
  return height === 0 ? Number.MAX_VALUE : Math.abs(top + height / 2 - innerHeight / 2);
}

async function decodeAndStorePeaks(url: string): Promise<number[]> {
  const address = pageAddress(url);
  const response = await fetch(address);
  if (!response.ok) throw new Error(`fetch failed: ${response.status}`);
  let peaks: number[];
  if (Number(response.headers.get("content-length")) > LARGE_FILE_BYTES) {
    await response.body?.cancel();
    const { readLongPeaks } = await import("./long-peaks");
    peaks = await readLongPeaks(address, PEAK_BUCKETS);
  } else {
    const sound = await getAudioContext().decodeAudioData(await response.arrayBuffer());
    peaks = computePeaks(sound.getChannelData(0), PEAK_BUCKETS);
  }
  peakCache.set(url, scaleToLoudest(peaks));
  return peakCache.get(url) as number[];
}

/** The loudest value in each of so many equal parts. */
export function computePeaks(samples: Float32Array, bucketCount: number): number[] {
  return Array.from({ length: bucketCount }, (_, i) => {
    const start = Math.floor((i * samples.length) / bucketCount);
    const end = Math.floor(((i + 1) * samples.length) / bucketCount);
    let peak = 0;
    for (let j = start; j < end; j++) peak = Math.max(peak, Math.abs(samples[j] ?? 0));
    return Math.min(peak, 1);
  });
}

/** A quiet recording shows its words as well as a loud one. Silence stays flat. */
function scaleToLoudest(peaks: readonly number[]): number[] {
  const loudest = Math.max(...peaks, 0.05);
  return peaks.map((peak) => peak / loudest);
}
