import type { KeyPress } from "../../shared/key-press";

/** A press as a keyboard reports it: "Ctrl+Shift+P", with the key's place where it is another one. */
export function press(keys: string, code = ""): KeyPress {
  const [key = "", ...modifiers] = keys.split(/\+(?=.)/).reverse();
  const isHeld = (modifier: string) => modifiers.includes(modifier);
  return {
    key,
    code: code || (/^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : ""),
    ctrlKey: isHeld("Ctrl"),
    metaKey: isHeld("Cmd"),
    altKey: isHeld("Alt"),
    shiftKey: isHeld("Shift"),
    getModifierState: (modifier) => modifier === "AltGraph" && isHeld("AltGr"),
  };
}
