let sharedContext: AudioContext | null = null;

/** A player's loudness is measured as long as its element lives, which can be connected only once. */
const analyserMap = new WeakMap<HTMLAudioElement, AnalyserNode>();

/** The one audio context of the window, which decodes recordings and measures those that play. */
export function getAudioContext(): AudioContext {
  if (!("AudioContext" in globalThis)) throw new Error("Web Audio API unavailable");
  sharedContext ??= new AudioContext();
  return sharedContext;
}

/** Leads the element's sound through an analyser on its way out; `null` where that can't be. */
export function getOrCreateAnalyser(audio: HTMLAudioElement): AnalyserNode | null {
  const known = analyserMap.get(audio);
  if (known) return known;
  try {
    const context = getAudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 256, smoothingTimeConstant: 0.55 });
    context.createMediaElementSource(audio).connect(analyser).connect(context.destination);
    analyserMap.set(audio, analyser);
    return analyser;
  } catch {
    return null;
  }
}
