import { extensionOf } from "../../shared/paths";

/** The longest side that a picture of the study gets on a canvas. */
const IMAGE_MAX_DIM = 1200;

const MIME_BY_EXTENSION = new Map([
  [".png", "image/png"],
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".gif", "image/gif"],
  [".webp", "image/webp"],
  [".svg", "image/svg+xml"],
  [".bmp", "image/bmp"],
  [".avif", "image/avif"],
]);

/** The id under which a picture is stored follows from its path: put in twice, it is stored once. */
export function relPathToFileId(relPath: string): string {
  let hash = 2166136261;
  for (let i = 0; i < relPath.length; i++) {
    hash = Math.imul(hash ^ relPath.charCodeAt(i), 16777619);
  }
  return `img-${(hash >>> 0).toString(36)}-${relPath.length.toString(36)}`;
}

/** The longest side that a picture from outside the study is kept with: the canvas' file holds it. */
const KEPT_MAX_DIM = 1440;

export interface Size {
  width: number;
  height: number;
}

export function fitToMaxDim({ width, height }: Size): Size {
  if (width <= 0 || height <= 0) return { width: IMAGE_MAX_DIM, height: IMAGE_MAX_DIM };
  const scale = IMAGE_MAX_DIM / Math.max(width, height);
  if (scale >= 1) return { width, height };
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}

/** `null` for an ending that no picture has. */
export function inferMimeFromRelPath(relPath: string): string | null {
  return MIME_BY_EXTENSION.get(extensionOf(relPath).toLowerCase()) ?? null;
}

/** A picture as a canvas file keeps it. */
export interface StudyImage extends Size {
  dataUrl: string;
  mimeType: string;
}

export async function loadStudyImage(address: string, relPath: string): Promise<StudyImage> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
  return readImage(await response.blob(), relPath);
}

/** Makes a photo as small as the canvas needs it. What is drawn in lines or moves stays as it is. */
export async function shrinkPhoto(photo: Blob): Promise<Blob> {
  if (!/^image\/(png|jpeg|webp)$/.test(photo.type)) return photo;
  const bitmap = await createImageBitmap(photo);
  const scale = KEPT_MAX_DIM / Math.max(bitmap.width, bitmap.height);
  if (scale >= 1) return photo;
  const [width, height] = [bitmap.width, bitmap.height].map((side) =>
    Math.max(1, Math.round(side * scale)),
  ) as [number, number];
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) return photo;
  context.imageSmoothingQuality = "high";
  context.drawImage(bitmap, 0, 0, width, height);
  return canvas.convertToBlob({ type: photo.type, quality: 0.9 });
}

/** Reads a picture whole, as the canvas takes it along. */
export async function readImage(body: Blob, name: string): Promise<StudyImage> {
  const mimeType = body.type || inferMimeFromRelPath(name) || "image/png";
  const dataUrl = await readDataUrl(new Blob([body], { type: mimeType }));
  const image = new Image();
  image.src = dataUrl;
  await image.decode();
  const width = image.naturalWidth || image.width || IMAGE_MAX_DIM;
  const height = image.naturalHeight || image.height || IMAGE_MAX_DIM;
  return { dataUrl, mimeType, ...fitToMaxDim({ width, height }) };
}

function readDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener("load", () => resolve(String(reader.result)));
    reader.addEventListener("error", () => reject(reader.error));
    reader.readAsDataURL(blob);
  });
}
