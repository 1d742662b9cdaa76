import { registerAllEditHooks } from "./note-checks";
import { type AiToolModule, toolRegistry } from "./registry";

/** Every tool that can run. Each family has a file of its own in this folder, and a line here. */
const FAMILIES: readonly (readonly AiToolModule[])[] = [];

export function registerAllTools(): void {
  for (const module of FAMILIES.flat()) toolRegistry.register(module);
  registerAllEditHooks();
}
