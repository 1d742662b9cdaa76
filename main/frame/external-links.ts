import { desktop } from "../host/types";

const SAFE_EXTERNAL_PROTOCOLS = new Set(["http:", "https:", "mailto:"]);

/** Whether an address may be handed to the system, which opens it with the program it has for it. */
export function isSafeExternalUrl(text: string): boolean {
  return URL.canParse(text) && SAFE_EXTERNAL_PROTOCOLS.has(new URL(text).protocol);
}

/** Opens a link outside of the program. One that isn't safe is dropped. */
export async function openExternalLink(url: string): Promise<void> {
  if (!isSafeExternalUrl(url)) return;
  try {
    await desktop().openExternal(url);
  } catch (error) {
    console.error(`[links] the system could not open ${url}`, error);
  }
}
