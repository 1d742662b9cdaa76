import { listPieces, type SplitScene } from "../../shared/canvas/scene";

const encoder = new TextEncoder();
const pictureBytes = new WeakMap<object, Uint8Array>();

/**
 * A canvas file in bytes, piece by piece. A picture of some MB is put into words once: after that a
 * save costs no more than the drawing.
 */
export function encodeScene(scene: SplitScene): Uint8Array[] {
  return listPieces(scene, (text) => encoder.encode(text), encodePicture);
}

function encodePicture(picture: unknown): Uint8Array {
  const key = typeof picture === "object" && picture !== null ? picture : {};
  let bytes = pictureBytes.get(key);
  if (!bytes) {
    bytes = encoder.encode(JSON.stringify(picture));
    pictureBytes.set(key, bytes);
  }
  return bytes;
}
