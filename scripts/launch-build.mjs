// Starts the program from a build that someone else looks after: node launch-build.mjs <folder> …
import { launchOptions, loadLauncher } from "./launching.mjs";

const [folder = "", ...args] = process.argv.slice(2);
const { launch } = await loadLauncher(folder);
await launch(launchOptions(folder, args));
