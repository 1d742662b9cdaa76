// Runs a TypeScript file with the project's own modules: node scripts/run.mjs <file> <its arguments>
import "./node-version.mjs";
import { resolve } from "node:path";
import { installPackages } from "./installation.mjs";
import { goOnAs } from "./processes.mjs";
import { PROJECT } from "./project.mjs";

// The modules find as many threads as in the program.
if (!process.env.UV_THREADPOOL_SIZE) {
  await goOnAs(process.argv.slice(1));
  process.exit();
}

await installPackages();
const { runnerImport } = await import("vite");

const [file = ""] = process.argv.splice(2, 1);
process.argv[1] = resolve(file);
// The file's work ends with its own top-level `await`: later it can load nothing more.
await runnerImport(resolve(file), { configFile: false, root: PROJECT });
