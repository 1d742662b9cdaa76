import { attachmentUrl } from "../../shared/attachment-url";
import { versionOf } from "./changed-files";

export type EmbedKind = "image" | "pdf" | "audio" | "video" | "file";

const IMAGE_EMBED_EXT_RE = /\.(png|jpe?g|gif|webp|svg|bmp|avif)$/i;
const PDF_EMBED_EXT_RE = /\.pdf$/i;
const AUDIO_EMBED_EXT_RE = /\.(mp3|m4a|wav|ogg|flac|aac|opus)$/i;
const VIDEO_EMBED_EXT_RE = /\.(mp4|mov|webm|mkv|m4v)$/i;
/** What the program calls its own recordings. The one saved as WebM is sound all the same. */
const RECORDING_NAME_RE = /(?:^|\/)Recording \d{14}\.(webm|ogg|m4a|opus|mp3)$/i;
const ANY_RECORDING_RE = /recording \d{14}\.(webm|ogg|m4a|opus|mp3)$/i;
/** That of a file's name, with whatever signs stand behind it. "Acts 2.1" and "3 p.m." have none. */
const FILE_ENDING_RE = /\.(?=\d*[a-z])[a-z\d]{2,}(?=[^\p{L}\d]*$)/iu;

/** What an embed is drawn as. */
export function classifyEmbed(target: string): EmbedKind {
  return classify(target, RECORDING_NAME_RE);
}

/**
 * What the menu calls an embed. Unlike the drawing it knows a recording with words of its own before
 * the name, such as "Sunday recording 20260106071500.webm", which is drawn as a video.
 */
export function classifyEmbedKind(target: string): EmbedKind {
  return classify(target, ANY_RECORDING_RE);
}

function classify(target: string, recordingName: RegExp): EmbedKind {
  if (IMAGE_EMBED_EXT_RE.test(target)) return "image";
  if (PDF_EMBED_EXT_RE.test(target)) return "pdf";
  if (AUDIO_EMBED_EXT_RE.test(target) || recordingName.test(target)) return "audio";
  return VIDEO_EMBED_EXT_RE.test(target) ? "video" : "file";
}

/**
 * Whether a loaded "video" is a voice recording under a name of the person's own. Others without a picture,
 * such as a phone's, have one that the browser can't show.
 */
export function isVoiceRecording({ videoWidth }: HTMLVideoElement, target: string): boolean {
  return videoWidth === 0 && /\.webm$/i.test(target);
}

/** Whether a caption reads like a file of another kind, such as "Handout.pdf" for "Handout.exe". */
export function namesOtherKind(caption: string, target: string): boolean {
  const ending = FILE_ENDING_RE.exec(caption)?.[0].toLowerCase();
  return ending !== undefined && !target.toLowerCase().endsWith(ending);
}

/** Where the file lies that a note names by its way from the study's folder. */
export function attachmentPath(studyPath: string, target: string): string {
  const way = target.replaceAll("\\", "/").replace(/^\/+/, "");
  return `${studyPath.replace(/[\\/]+$/, "")}/${way}`;
}

/** The address of a study's file; `null` without a study, and for what may lie outside of it. */
export function resolveAttachmentUrl(target: string, studyPath: string | null): string | null {
  const trimmed = target.trim();
  if (!studyPath || /^\/*$/.test(trimmed) || trimmed.includes("..")) return null;
  const path = attachmentPath(studyPath, trimmed);
  // Half a character can't be written in an address, and no file has one in its name.
  return /\p{Surrogate}/u.test(path) ? null : attachmentUrl(path) + versionOf(path);
}
