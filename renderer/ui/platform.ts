/** Whether the window runs on a system of Apple's, where Command takes the place of Control. */
export const IS_MAC = /Mac|iPhone|iPad|iPod/i.test(navigator.platform);

/** The name of the key that the window's shortcuts are held with. */
export const MOD_KEY = IS_MAC ? "⌘" : "Ctrl";
