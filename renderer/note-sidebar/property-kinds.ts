import type { FrontmatterValue } from "../../shared/front-matter";

/** How a property is edited. */
export type PropertyKind = "dropdown" | "chips" | "date" | "list" | "string" | "boolean" | "number";

const TYPE_OPTIONS = ["topic", "study", "sermon", "character", "book-outline", "verse-study"];

/** The choices of each property that has some. */
export const DROPDOWN_KEYS = new Map([["type", TYPE_OPTIONS]]);
const CHIP_KEYS = new Set(["tags", "aliases", "topics"]);
const DATE_KEYS = new Set(["created", "updated", "preached-on", "date"]);
const DATE_RE = /^\d{4}-\d{2}-\d{2}$/;

export function inferKind(key: string, value: FrontmatterValue): PropertyKind {
  if (DROPDOWN_KEYS.has(key)) return "dropdown";
  if (CHIP_KEYS.has(key)) return "chips";
  if (DATE_KEYS.has(key)) return "date";
  if (Array.isArray(value)) {
    return value.every((item) => typeof item === "string") ? "chips" : "list";
  }
  if (typeof value === "boolean") return "boolean";
  if (typeof value === "number") return "number";
  return isDate(value) ? "date" : "string";
}

/** Whether the value is a text of the form yyyy-mm-dd. */
export function isDate(value: FrontmatterValue): value is string {
  return typeof value === "string" && DATE_RE.test(value);
}

/** The chips of a value. One that is no list counts as a list of one. */
export function listChips(value: FrontmatterValue): string[] {
  const items = Array.isArray(value) ? value : [value];
  return items.map((item) => String(item ?? "")).filter((item) => item !== "");
}

/**
 * The chips with a typed one at their end, the comma behind it left out. `null` when nothing was
 * typed, and the very same list when it is there already.
 */
export function addChip(chips: string[], typed: string): string[] | null {
  const chip = typed.trim().replace(/,$/, "").trim();
  if (chip === "") return null;
  return chips.includes(chip) ? chips : [...chips, chip];
}
