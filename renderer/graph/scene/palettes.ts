/** The graph's colours, as 0xRRGGBB. */
export interface Palette {
  background: number;
  edge: number;
  /** Of notes without a colour of their own. */
  defaultNode: number;
  /** Names, badges, and the mark of pinned notes. */
  label: number;
  /** The note under the pointer. */
  hover: number;
  /** Round the current note, and the links of the one under the pointer. */
  activeRing: number;
}

export const PALETTES: Record<"dark" | "light", Palette> = {
  dark: {
    background: 0x0a0a0a,
    edge: 0x404040,
    defaultNode: 0x9ca3af,
    label: 0xd4d4d4,
    hover: 0xfde68a,
    activeRing: 0xf59e0b,
  },
  light: {
    background: 0xffffff,
    edge: 0xd4d4d4,
    defaultNode: 0x6b7280,
    label: 0x404040,
    hover: 0xd97706,
    activeRing: 0xea580c,
  },
};

/** As the page and its canvases write colours: "#0a0a0a". Any number gives one. */
export function hex6(color: number): string {
  return `#${(color & 0xffffff).toString(16).padStart(6, "0")}`;
}

/** The colour that "#0a0a0a" names; `null` for any other text. */
export function parseHex6(text: string): number | null {
  return /^#[0-9a-f]{6}$/i.test(text) ? Number.parseInt(text.slice(1), 16) : null;
}
