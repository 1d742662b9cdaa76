/**
 * Equal for two spellings of a name: letter case doesn't count, nor how an accent is stored. Names from a Mac
 * often have "é" in two pieces, and Korean ones fall apart as a whole.
 */
export function nameKey(name: string): string {
  return name.normalize("NFC").toLowerCase();
}
