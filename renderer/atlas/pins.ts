import type { Place } from "./places";
import { MAP_HEIGHT, MAP_WIDTH, type MapPoint, project } from "./projection";
import { cutOff, type Ring } from "./rings";

/** Where a place lies that the map doesn't reach. */
export type OffMapDirection = "east" | "west" | "south" | "north";

/** A place as it is drawn, in map units. */
export interface Pin extends MapPoint {
  place: Place;
  radius: number;
  /** `null` for a place on the map. */
  direction: OffMapDirection | null;
}

/** How far pins stay from the frame. */
const EDGE_PAD = 14;

export function makePin(place: Place): Pin {
  const { x, y } = project(place.lat, place.lng);
  return {
    place,
    x: Math.max(EDGE_PAD, Math.min(x, MAP_WIDTH - EDGE_PAD)),
    y: Math.max(EDGE_PAD, Math.min(y, MAP_HEIGHT - EDGE_PAD)),
    radius: place.tier === 1 ? 3.2 : 2.4,
    direction: findDirection(x, y),
  };
}

function findDirection(x: number, y: number): OffMapDirection | null {
  if (x > MAP_WIDTH) return "east";
  if (x < 0) return "west";
  if (y > MAP_HEIGHT) return "south";
  return y < 0 ? "north" : null;
}

/** The area in which a pin takes the pointer: round it, as far as no other pin is nearer. */
export function findHitArea(pin: Pin, pins: readonly Pin[]): Ring {
  const reach = Math.max(pin.radius + 4, 7);
  const circle = Array.from({ length: 32 }, (_, i): MapPoint => {
    const angle = (i * Math.PI) / 16;
    return { x: pin.x + reach * Math.cos(angle), y: pin.y + reach * Math.sin(angle) };
  });
  return pins.reduce((area, other) => {
    const [east, south] = [pin.x - other.x, pin.y - other.y];
    if (other === pin || Math.hypot(east, south) > 2 * reach) return area;
    const middle = { x: (pin.x + other.x) / 2, y: (pin.y + other.y) / 2 };
    return cutOff(area, ({ x, y }) => (x - middle.x) * east + (y - middle.y) * south);
  }, circle);
}

/** The corners of the arrow that points out of the frame beside such a pin, its tip first. */
export function arrowPointsFor(
  x: number,
  y: number,
  direction: OffMapDirection,
  radius: number,
): Ring {
  const gap = radius + 2;
  const tip = radius + 8;
  const half = 3.4;
  const out = direction === "east" || direction === "south" ? 1 : -1;
  const corners = [
    [tip * out, 0],
    [gap * out, -half],
    [gap * out, half],
  ] as const;
  const isSideways = direction === "east" || direction === "west";
  return corners.map(([along, across]) =>
    isSideways ? { x: x + along, y: y + across } : { x: x + across, y: y + along },
  );
}
