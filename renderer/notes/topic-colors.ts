import { compareByName } from "../../shared/by-name";

/** The 24 topic colours, in the order in which they are given. */
export function topicPalette(): readonly number[] {
  return TOPIC_PALETTE_EARTHY;
}

/** A colour for each topic, 0xRRGGBB. They are given by name, so a new topic may shift others. */
export function buildTopicColorMap(topics: Iterable<string>): Map<string, number> {
  const taken = new Set<number>(TOPIC_PALETTE_EARTHY);
  let tries = 0;
  const makeColor = () => {
    let color = 0;
    for (let i = 0; i < MAX_COLOR_TRIES; i++) {
      color = hslToRgb((tries++ * GOLDEN_ANGLE) % 360, 0.38, 0.55);
      if (!taken.has(color)) break;
    }
    taken.add(color);
    return color;
  };
  const names = new Set(Array.from(topics, (topic) => topic.trim()).filter((name) => name !== ""));
  const sorted = Array.from(names).sort(compareByName);
  return new Map(sorted.map((name, i) => [name, TOPIC_PALETTE_EARTHY[i] ?? makeColor()]));
}

/** Hue in degrees, from 0 to below 360; the others from 0 to 1. */
export function hslToRgb(hue: number, saturation: number, lightness: number): number {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation;
  const sector = hue / 60;
  const second = chroma * (1 - Math.abs((sector % 2) - 1));
  const channels = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ][Math.floor(sector)] as number[];
  const darkest = lightness - chroma / 2;
  return channels.reduce((rgb, value) => rgb * 256 + Math.round((value + darkest) * 255), 0);
}

const TOPIC_PALETTE_EARTHY = [
  ...[0xb06a42, 0x6a8c6f, 0x5b7a9f, 0x9a6a8a, 0x8a7a3d, 0x4a8a8a, 0xa6785a, 0x7a6aa8],
  ...[0x8a4a4a, 0x6a9a6a, 0xb08a4a, 0x5a6a4a, 0x7a8aa8, 0xa87a6a, 0x6a5a8a, 0x8a6a7a],
  ...[0x5a8a7a, 0xa85a6a, 0x6a7a5a, 0x8a8a4a, 0x5a7aa8, 0x6a4a4a, 0x7a9a8a, 0x9a8a5a],
];

// Turning by it keeps each new hue away from those before.
const GOLDEN_ANGLE = 137.508;
const MAX_COLOR_TRIES = 720;
