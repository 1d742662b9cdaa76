const MAC_SIGNS: Record<string, string> = { Mod: "⌘", Alt: "⌥", Shift: "⇧" };

/** Keys such as "Mod+Shift+G" as people on that system read them: "Ctrl+Shift+G" or "⇧⌘G". */
export function describeKeys(keys: string, system: string): string {
  if (system !== "darwin") return keys.replace("Mod", "Ctrl");
  const [key = "", ...modifiers] = keys.split(/\+(?=.)/).reverse(); // the last may be a plus
  return modifiers.map((modifier) => MAC_SIGNS[modifier]).join("") + key;
}
