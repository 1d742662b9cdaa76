/**
 * Negative when the first version is the older one, positive when it is the newer one, else 0. A
 * missing part counts as 0, so that 1.0 equals 1.0.0; parts that are no numbers compare as texts.
 */
export function compareVersion(a: string, b: string): number {
  const partsOfA = a.split(".");
  const partsOfB = b.split(".");
  for (let i = 0; i < Math.max(partsOfA.length, partsOfB.length); i++) {
    const difference = comparePart(partsOfA[i] ?? "0", partsOfB[i] ?? "0");
    if (difference !== 0) return difference;
  }
  return 0;
}

function comparePart(a: string, b: string): number {
  const [numberA, numberB] = [Number(a), Number(b)];
  if (Number.isFinite(numberA) && Number.isFinite(numberB)) return numberA - numberB;
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
