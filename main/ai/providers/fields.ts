import { isRecord } from "../../../shared/settings";

// Whatever a server may send, a reply is read to its end.

/** `null` for what is no JSON, or no object. */
export function parseFields(text: string): Record<string, unknown> | null {
  const value = parseJson(text);
  return isRecord(value) ? value : null;
}

/** What the body of a failed response holds. Google's are lists of one. */
export function parseFailure(body: string): Record<string, unknown> {
  const value = parseJson(body);
  return fieldsOf(Array.isArray(value) ? value[0] : value);
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** None, unless it is an object. */
export function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Empty, unless it is a text. */
export function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

/** What an answer says about a failure, wherever it says so; empty when it says nothing. */
export function findFailureText({ error, message }: Record<string, unknown>): string {
  return textOf(error) || textOf(fieldsOf(error).message) || textOf(message);
}
