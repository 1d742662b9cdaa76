import type { INode } from "markmap-common";
import { hex6 } from "../../shared/graph";
import { topicPalette } from "../notes/topic-colors";

const ROOT_COLOR = "#d4c6a8";
const LIGHTER_BY_LEVEL = 0.08;
const LIGHTEST_LEVEL = 4;

/**
 * Gives each node of a map its colour: the root the theme's accent as it is at that moment, a branch
 * one of the topics' colours, and what is in it the same, lighter with every level.
 */
export function buildColorFn(): (node: INode) => string {
  const palette = topicPalette();
  return ({ state }) => {
    const depth = state.depth - 1; // the library counts the root as 1
    if (depth === 0) return readCssVar("--color-codex-accent-strong") || ROOT_COLOR;
    const branch = Number(state.path.split(".")[1]) || 0;
    const color = palette[branch % palette.length] ?? 0;
    return hex6(shiftRgb(color, Math.min(depth - 1, LIGHTEST_LEVEL) * LIGHTER_BY_LEVEL));
  };
}

/** Takes a colour part of the way to white. */
function shiftRgb(color: number, fraction: number): number {
  const channels = [color >> 16, (color >> 8) & 255, color & 255];
  return channels.reduce((rgb, part) => rgb * 256 + Math.round(part + (255 - part) * fraction), 0);
}

function readCssVar(name: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim();
}
