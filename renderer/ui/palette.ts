import { createContext, use } from "react";

/** The colours of a dialog that is drawn on paper, whatever the window looks like. */
export interface PaperPalette {
  /** The dialog itself, and the knob of a switch that is on. */
  background: string;
  /** A box on it, and a bordered button under the pointer. */
  backgroundAlt: string;
  /** The column at the left. */
  rail: string;
  field: string;
  fieldFocused: string;
  /** Titles, values, what one reads first. */
  inkPrimary: string;
  /** Descriptions and longer texts. */
  inkSecondary: string;
  /** Labels in capitals, units, summaries. */
  inkMuted: string;
  /** The track of a switch that is off, signs between words. No text. */
  inkFaint: string;
  /** Round fields, buttons and the dialog. */
  rule: string;
  /** Between its parts. */
  ruleSoft: string;
  /** The ground of what is chosen or on. */
  active: string;
  activeText: string;
  /** Laid over any ground. */
  hover: string;
  hoverStrong: string;
  danger: string;
  /** Over the window below. */
  veil: string;
  /** What the browser's own controls wear, and how deep the shadows are. */
  mode: "dark" | "light";
}

/** For the dark window. The paper is light all the same. */
const PAPER_WARM = readPalette("warm", "dark");
const PAPER_ZINC = readPalette("zinc", "light");

export function paletteForTheme(theme: string): PaperPalette {
  return theme === "light" ? PAPER_ZINC : PAPER_WARM;
}

/** Of the dialog around a control. */
export const PaletteContext = createContext(PAPER_WARM);

export function usePalette(): PaperPalette {
  return use(PaletteContext);
}

/** Lets the styles of all that is in an element name the colours: "--paper-ink-primary". */
export function paletteStyle({ mode, ...colors }: PaperPalette): Record<string, string> {
  return Object.fromEntries(
    Object.entries(colors).map(([role, color]) => [`--paper-${inKebabCase(role)}`, color]),
  );
}

/** The colours themselves stand with all others in tokens.css. */
function readPalette(paper: "warm" | "zinc", mode: PaperPalette["mode"]): PaperPalette {
  const color = (role: string) => `var(--paper-${paper}-${role})`;
  return {
    mode,
    background: color("background"),
    backgroundAlt: color("background-alt"),
    rail: color("rail"),
    field: color("field"),
    fieldFocused: color("field-focused"),
    inkPrimary: color("ink-primary"),
    inkSecondary: color("ink-secondary"),
    inkMuted: color("ink-muted"),
    inkFaint: color("ink-faint"),
    rule: color("rule"),
    ruleSoft: color("rule-soft"),
    active: color("active"),
    activeText: color("active-text"),
    hover: color("hover"),
    hoverStrong: color("hover-strong"),
    danger: color("danger"),
    veil: color("veil"),
  };
}

function inKebabCase(role: string): string {
  return role.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}
