import { chooseFolders } from "./frame/folders";
import * as singleInstance from "./frame/single-instance";
import type { LaunchOptions } from "./launch-options";

/** Hands this launch to the program that runs already; the answer is false when none does. */
export function handOver({ args, workingFolder }: LaunchOptions): Promise<boolean> {
  const launch = { args, workingFolder };
  return singleInstance.handOver(chooseFolders(launch).userData, launch);
}

/** Starts the program, unless one runs already and takes over. */
export async function launch(options: LaunchOptions): Promise<void> {
  // Only here, so that a second launch hands over without loading any of it.
  const { runProgram } = await import("./program");
  await runProgram(options);
}
