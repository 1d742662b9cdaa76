import {
  type FrontmatterData,
  type FrontmatterValue,
  parseFrontmatter,
  replaceFrontmatter,
} from "../../shared/front-matter";

/*
 * What the form does to a note. Each change takes the whole note as it stands and returns it anew, so
 * that nothing gets lost that was written elsewhere meanwhile.
 */

export function setProperty(note: string, key: string, value: FrontmatterValue): string {
  return replaceFrontmatter(note, parseFrontmatter(note).data.set(key, value));
}

export function removeProperty(note: string, key: string): string {
  const { data } = parseFrontmatter(note);
  return data.delete(key) ? replaceFrontmatter(note, data) : note;
}

/** Adds an empty property with a name that is free. */
export function addProperty(note: string): string {
  const { data } = parseFrontmatter(note);
  let key = "property";
  for (let number = 2; data.has(key); number++) key = `property-${number}`;
  return replaceFrontmatter(note, data.set(key, ""));
}

/** The name that a property gets for what is typed: its old one when that is empty or taken. */
export function readNewName(data: FrontmatterData, oldName: string, typedName: string): string {
  const name = typedName.trim().replace(/[^A-Za-z0-9_-]/gu, "-");
  return name === "" || data.has(name) ? oldName : name;
}

/**
 * Everything that stands under a key when it is more than the form can edit, such as a nested map or
 * a text of several lines; `null` for any other.
 */
export function readLongValue(
  value: FrontmatterValue,
  skippedLines: string[] | undefined,
): string | null {
  if (!skippedLines) return null;
  // What stands behind the key itself; "|" and ">" only say that a text follows.
  const isFirstLine = typeof value === "string" && !/^[|>]/.test(value);
  return [...(isFirstLine ? [value] : []), ...skippedLines].join("\n");
}
