import { isRecord } from "../../../shared/settings";
import { type ToolArguments, ToolError, type ToolExecution } from "./registry";

// A model sends any type for any argument.

/** The member if it is a text, else an empty one. */
export function getString(args: ToolArguments, name: string): string {
  const value = args[name];
  return typeof value === "string" ? value : "";
}

/**
 * The text that a tool is to write, which may be empty. Without it the call fails: a model that has the
 * wrong name for it would only delete.
 */
export function getNewText(args: ToolArguments, name: string, prefix: string): string {
  const value = args[name];
  if (typeof value === "string") return value;
  throw new ToolError(
    `Error: missing required field "${name}". Nothing was written.`,
    `${prefix} failed: missing ${name}`,
  );
}

/** The member if it is a number, fractions included, else NaN. */
export function getInt(args: ToolArguments, name: string): number {
  const value = args[name];
  return typeof value === "number" ? value : Number.NaN;
}

export function getStrictBool(args: ToolArguments, name: string): boolean {
  return args[name] === true;
}

export function getArray(args: ToolArguments, name: string): unknown[] | undefined {
  const value = args[name];
  return Array.isArray(value) ? value : undefined;
}

/** The arguments of a call that is to run. A model that needs none may send an empty text. */
export function parseArgsObject(
  text: string,
): { ok: true; value: ToolArguments } | { ok: false; error: ToolExecution } {
  try {
    const value: unknown = JSON.parse(text || "{}");
    if (!isRecord(value)) throw new Error("arguments must be a JSON object");
    return { ok: true, value };
  } catch (error) {
    const reason = (error as Error).message;
    const result = `Error: could not parse arguments JSON: ${reason}. Got: ${text.slice(0, 200)}`;
    return { ok: false, error: { ok: false, result, summary: "Bad tool arguments" } };
  }
}

/** The arguments to show; `null` when they are no JSON object, and for an empty text. */
export function tryParseToolArgs(text: string): ToolArguments | null {
  const args = text === "" ? null : parseArgsObject(text);
  return args?.ok ? args.value : null;
}
