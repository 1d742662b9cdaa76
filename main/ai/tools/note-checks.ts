import { readdir, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { editHookRegistry } from "./edit-hooks";
import type { EditHookContext, ToolExecution } from "./registry";

/*
 * What happens around each edit of a note: the model is told when it has left the note's Markdown
 * broken, and `edit_note` keeps the last texts that it wrote beside the note.
 */

const MAX_BACKUPS = 3;

export function registerAllEditHooks(): void {
  registerMarkdownValidationHook();
  registerBackupHook();
  registerYamlValidationHook();
}

function registerMarkdownValidationHook(): void {
  editHookRegistry.register("postExecute", ({ fileContent = "", filePath }, execution) => {
    const warnings: string[] = [];
    if (fileContent.split("```").length % 2 === 0) {
      warnings.push(
        `Unclosed code block detected in ${filePath}. You may want to review the file.`,
      );
    }
    const count = countUnclosedLinks(fileContent);
    if (count > 0) {
      warnings.push(`${count} potentially broken wikilink(s) detected in ${filePath}.`);
    }
    return warnings.reduce(withWarning, execution);
  });
}

function registerYamlValidationHook(): void {
  editHookRegistry.register("postExecute", ({ fileContent = "", filePath }, execution) =>
    hasSoundFrontMatter(fileContent)
      ? execution
      : withWarning(execution, `YAML frontmatter may be corrupted in ${filePath}. Please review.`),
  );
}

function registerBackupHook(): void {
  editHookRegistry.register("postWrite", async (text, context) => {
    try {
      await backUp(text, context);
    } catch (error) {
      console.warn("Failed to create backup:", error);
    }
  });
}

/** For the model alone: the window's line stays as it is. */
function withWarning(execution: ToolExecution, warning: string): ToolExecution {
  return { ...execution, result: `${execution.result}\n\n\u26a0\ufe0f Warning: ${warning}` };
}

/**
 * Counts the "[[" that meet a line's end before any "]". Several with no "]" between them count once.
 */
function countUnclosedLinks(text: string): number {
  const stretches = text.split("]");
  const isUnclosed = (stretch: string, i: number) => {
    const opening = stretch.indexOf("[[");
    if (opening < 0) return false;
    return i === stretches.length - 1 || /[\n\r\u2028\u2029]/.test(stretch.slice(opening));
  };
  return stretches.filter(isUnclosed).length;
}

/** Whether each line of the front matter is empty, a key or an entry of a list. */
function hasSoundFrontMatter(text: string): boolean {
  const [, block = ""] = /^---\n([\s\S]*?)\n---/.exec(text) ?? [];
  return block.split("\n").every((line) => /^\s*(-|$)|:/.test(line));
}

/** Keeps a text that was written to a note beside it, and of all that were kept the newest. */
async function backUp(text: string, { studyRoot, filePath }: EditHookContext): Promise<void> {
  if (typeof filePath !== "string" || filePath === "") return;
  const path = join(studyRoot, filePath);
  await writeFile(`${path}.backup.${Date.now()}`, text);

  const prefix = `${basename(path)}.backup.`;
  const times = (await readdir(dirname(path)))
    .filter((name) => name.startsWith(prefix))
    .map((name) => name.slice(prefix.length))
    .filter((time) => /^\d+$/.test(time)) // anything else is a person's own file
    .sort((a, b) => Number(b) - Number(a));
  await Promise.all(times.slice(MAX_BACKUPS).map((time) => rm(`${path}.backup.${time}`)));
}
