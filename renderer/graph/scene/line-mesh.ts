import { enlargementAt } from "./camera";
import type { Line } from "./discs";
import { arrowHead, lineWidthAt, type View } from "./paint";

/** Four for each line, and three for its arrow's head. */
const CORNERS = 7;
const TRIANGLES = [...[0, 1, 2], ...[2, 1, 3], ...[4, 5, 6]];

/** The corners of so many lines as a graphics card takes them, all in one point as yet. */
export function makeLineCorners(lineCount: number) {
  const indices = new Uint32Array(TRIANGLES.length * lineCount);
  for (let i = 0; i < indices.length; i++) {
    const line = Math.floor(i / TRIANGLES.length);
    indices[i] = line * CORNERS + (TRIANGLES[i % TRIANGLES.length] as number);
  }
  const positions = new Float32Array(2 * CORNERS * lineCount);
  return { positions, uvs: new Float32Array(positions.length), indices };
}

/** Puts the corners where the lines are. Without an arrow, those of its head are one point. */
export function writeLineCorners(
  positions: Float32Array,
  lines: readonly Line[],
  view: View,
  arrows: boolean,
): void {
  const enlargement = enlargementAt(view.camera.zoom);
  const halfWidth = lineWidthAt(view, 1) / 2;
  let at = 0;
  const add = (x: number, y: number) => {
    positions[at++] = x;
    positions[at++] = y;
  };
  for (const { source, target } of lines) {
    const dx = target.x - source.x;
    const dy = target.y - source.y;
    const side = halfWidth / (Math.hypot(dx, dy) || 1);
    add(source.x - dy * side, source.y + dx * side);
    add(source.x + dy * side, source.y - dx * side);
    add(target.x - dy * side, target.y + dx * side);
    add(target.x + dy * side, target.y - dx * side);
    const head = arrows ? arrowHead(source, target, target.radius, enlargement) : null;
    for (const { x, y } of head ?? [target, target, target]) add(x, y);
  }
}
