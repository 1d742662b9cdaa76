import { api } from "../api";

/** Whether the text has reached the clipboard. Never fails. */
export async function copyToClipboard(text: string): Promise<boolean> {
  // The page itself may write there only while it has the focus.
  const ways = [() => navigator.clipboard.writeText(text), () => api.clipboard.writeText(text)];
  for (const write of ways) {
    try {
      await write();
      return true;
    } catch {
      // The next way may do.
    }
  }
  return false;
}
