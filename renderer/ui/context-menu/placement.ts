/** How near a menu comes to the window's edges, in px. */
const MARGIN = 4;

interface Size {
  width: number;
  height: number;
}

/** Where a menu's upper left corner goes: to the point asked for, or as near as the window allows. */
export function placeMenu(
  point: { x: number; y: number },
  menu: Size,
  window: Size,
): { left: number; top: number } {
  return {
    left: shiftInside(point.x, menu.width, window.width),
    top: shiftInside(point.y, menu.height, window.height),
  };
}

function shiftInside(start: number, length: number, room: number): number {
  if (start + length + MARGIN <= room) return start;
  return Math.max(MARGIN, room - length - MARGIN);
}
