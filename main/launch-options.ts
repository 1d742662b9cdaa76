import type { Launch } from "./frame/single-instance";

/** What a start of the program is told. */
export interface LaunchOptions extends Launch {
  /** The build to run: the page lies in its `renderer/`. */
  buildFolder: string;
  /** What ships with the program. */
  resourcesFolder: string;
  /** What Node.js runs to start the program. */
  startScript: string;
}
