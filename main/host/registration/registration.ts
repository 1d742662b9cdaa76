import { registerOnLinux } from "./linux";
import { registerOnWindows } from "./windows";

/** What the system runs to start the program. Links and files follow behind "--". */
export interface StartCommand {
  /** Node.js. */
  program: string;
  script: string;
}

/**
 * Tells the person's desktop that this program opens "quillmarsh:" links, and can open notes. On
 * macOS an application's bundle says so, and there is none.
 */
export async function registerQuillmarshProtocol(
  command: StartCommand,
  iconPath: string,
): Promise<void> {
  try {
    if (process.platform === "linux") await registerOnLinux(command, iconPath);
    if (process.platform === "win32") await registerOnWindows(command);
  } catch (error) {
    console.warn("[desktop] links can't be opened from outside:", (error as Error).message);
  }
}
