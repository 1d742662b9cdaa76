import type { INode } from "markmap-common";
import { topicPalette } from "../notes/topic-colors";

type Rgb = readonly [number, number, number];

const ROOT_COLOR = "#d4c6a8";
const LIGHTER_BY_LEVEL = 0.08;
const LIGHTEST_LEVEL = 4;

/**
 * Gives each node of a map its colour: the root the theme's accent as it is at that moment, a branch
 * one of the topics' colours, and what is in it the same, lighter with every level.
 */
export function buildColorFn(): (node: INode) => string {
  const colors = new Map<number, Rgb>();
  return ({ state }) => {
    const depth = state.depth - 1; // the library counts the root as 1
    if (depth === 0) return readCssVar("--color-codex-accent-strong", ROOT_COLOR);
    const branch = Number(state.path.split(".")[1]) || 0;
    const color = colors.get(branch) ?? paletteColor(branch);
    colors.set(branch, color);
    return toHex(shiftRgb(color, Math.min(depth - 1, LIGHTEST_LEVEL) * LIGHTER_BY_LEVEL));
  };
}

/** Takes a colour part of the way to white. */
function shiftRgb([red, green, blue]: Rgb, fraction: number): Rgb {
  const shift = (channel: number) => channel + (255 - channel) * fraction;
  return [shift(red), shift(green), shift(blue)];
}

function paletteColor(branch: number): Rgb {
  const palette = topicPalette();
  const color = palette[branch % palette.length] ?? 0;
  return [(color >> 16) & 255, (color >> 8) & 255, color & 255];
}

function toHex(color: Rgb): string {
  return `#${color.map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`;
}

function readCssVar(name: string, fallback: string): string {
  if (typeof document === "undefined") return fallback;
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim() || fallback;
}
