/**
 * What the back end needs of the desktop around it. `chromium/` serves it with the browser that the
 * machine has; `fake.ts` stands in for it in tests.
 */
export interface Desktop {
  /** Opens an address with the program that the system has for it. */
  openExternal(url: string): Promise<void>;
  /** Resolves once the system's clipboard holds the text. */
  writeClipboardText(text: string): Promise<void>;
}

let current: Desktop | null = null;

export function setDesktop(desktop: Desktop): void {
  current = desktop;
}

export function desktop(): Desktop {
  if (!current) throw new Error("There is no desktop yet");
  return current;
}
