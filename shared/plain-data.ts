/**
 * Plain data as JSON text, with what JSON can't tell: a list's absent element, not-a-number and the
 * infinities stay apart from null, and byte arrays travel beside the text. An absent member of a
 * record is left out.
 */
export interface PackedData {
  /** The data with null where something was set aside. */
  json: unknown;
  asides: Aside[];
  /** The byte arrays, in the order of their asides. */
  bytes: Uint8Array[];
}

/** Where in the data something stands, and what: a value that JSON lacks, or the bytes' length. */
export type Aside = [path: (string | number)[], what: keyof typeof LACKING | number];

const LACKING = {
  undefined: undefined,
  NaN: Number.NaN,
  Infinity: Number.POSITIVE_INFINITY,
  "-Infinity": Number.NEGATIVE_INFINITY,
};

export function packData(data: unknown): PackedData {
  const packed: PackedData = { json: null, asides: [], bytes: [] };
  packed.json = setAside(data, [], packed);
  return packed;
}

/** Puts what was set aside back into the parsed data. `bytes` has the byte arrays in order. */
export function unpackData(json: unknown, asides: Aside[], bytes: Uint8Array[]): unknown {
  const root = { data: json };
  let nextBytes = 0;
  for (const [path, what] of asides) {
    let holder: Record<string, unknown> = root;
    let key = "data";
    for (const step of path) {
      // Own members alone, or a path could lead into the prototype that all records share.
      if (!Object.hasOwn(holder, key)) throw new Error("The data and its asides don't match");
      holder = holder[key] as Record<string, unknown>;
      key = String(step);
    }
    holder[key] = typeof what === "number" ? bytes[nextBytes++] : LACKING[what];
  }
  return root.data;
}

/** The value itself where JSON can hold it, so that only what leads to an aside is copied. */
function setAside(value: unknown, path: (string | number)[], packed: PackedData): unknown {
  if (value === undefined || (typeof value === "number" && !Number.isFinite(value))) {
    packed.asides.push([[...path], String(value) as keyof typeof LACKING]);
    return null;
  }
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof Uint8Array) {
    packed.asides.push([[...path], value.length]);
    packed.bytes.push(value);
    return null;
  }
  const isList = Array.isArray(value);
  const members = value as Record<string | number, unknown>;
  let copy: typeof members | null = null;
  for (const key of isList ? value.keys() : Object.keys(value)) {
    const member = members[key];
    if (member === undefined && !isList) continue;
    path.push(key);
    const kept = setAside(member, path, packed);
    path.pop();
    if (kept === member) continue;
    copy ??= (isList ? value.slice() : { ...value }) as typeof members;
    copy[key] = kept;
  }
  return copy ?? value;
}
