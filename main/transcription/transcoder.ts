import { delimiter, dirname, extname, isAbsolute } from "node:path";
import { endOf, startProcess } from "../local-models/processes";
import { isExecutable } from "../local-models/programs";

const NATIVE_ENDINGS = [".flac", ".mp3", ".ogg", ".wav"];

/** Whether the transcriber reads such a recording itself. */
export function isWhisperNativeInputExt(path: string): boolean {
  return NATIVE_ENDINGS.includes(extname(path).toLowerCase());
}

/** Writes a recording in any format, or the sound of a video, as the WAV file that the transcriber wants. */
export async function transcodeToWav(audioPath: string, wavPath: string): Promise<void> {
  const program = await resolveFfmpegBinary();
  const input = ["-y", "-loglevel", "error", "-i", audioPath];
  const args = [...input, "-ar", "16000", "-ac", "1", "-c:a", "pcm_s16le", wavPath];
  const ffmpeg = startProcess(program, args, ffmpegSpawnEnv(program));
  let errorOutput = "";
  ffmpeg.stdout.resume();
  ffmpeg.stderr.on("data", (text: string) => {
    errorOutput += text;
  });
  const exitCode = await endOf(ffmpeg).catch((cause: Error) => {
    const advice = "Bundled audio converter could not start. Please reinstall Quillmarsh.";
    throw new Error(`${advice} (${cause.message})`, { cause });
  });
  if (exitCode !== 0) throw new Error(`ffmpeg exited ${exitCode}: ${errorOutput.trim()}`);
}

/** The copy that an optional package brings, else the system's own. */
export async function resolveFfmpegBinary(): Promise<string> {
  return (await bundledFfmpegPath()) ?? "ffmpeg";
}

/** `null` where there is no copy for this machine. */
async function bundledFfmpegPath(): Promise<string | null> {
  try {
    const { default: installer } = await import("@ffmpeg-installer/ffmpeg");
    return (await isExecutable(installer.path)) ? installer.path : null;
  } catch {
    return null;
  }
}

function ffmpegSpawnEnv(program: string): NodeJS.ProcessEnv {
  if (!isAbsolute(program)) return process.env;
  // Windows writes the name as "Path", and Node.js passes on this one of the two.
  const path = [dirname(program), process.env.PATH].filter(Boolean).join(delimiter);
  return { ...process.env, PATH: path };
}
