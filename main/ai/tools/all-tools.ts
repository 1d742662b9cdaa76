import { BIBLE_TOOLS } from "./bible-tools";
import { GRAPH_VIEW_TOOLS } from "./graph-view-tools";
import { LINK_TOOLS } from "./link-tools";
import { registerAllEditHooks } from "./note-checks";
import { NOTE_EDIT_TOOLS } from "./note-edit-tools";
import { NOTE_READING_TOOLS } from "./note-reading-tools";
import { NOTE_WRITING_TOOLS } from "./note-writing-tools";
import { toolRegistry } from "./registry";

/** Every tool that can run. Each family has a file of its own in this folder, and a line here. */
const FAMILIES = [
  NOTE_READING_TOOLS,
  BIBLE_TOOLS,
  LINK_TOOLS,
  GRAPH_VIEW_TOOLS,
  NOTE_WRITING_TOOLS,
  NOTE_EDIT_TOOLS,
];

export function registerAllTools(): void {
  for (const module of FAMILIES.flat()) toolRegistry.register(module);
  registerAllEditHooks();
}
