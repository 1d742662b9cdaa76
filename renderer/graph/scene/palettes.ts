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
