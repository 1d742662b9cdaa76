/*
 * Changes the text inside a single existing note in four ways: replacing a passage, moving a
 * block, inserting at an anchor, and finding and replacing. `parse` turns loose arguments into a
 * typed call, and `execute` tests the path, then the texts, and only then hands changeNote a
 * function from old text to new. That function runs in the note's turn and runs again if another
 * program wrote to the file meanwhile, so it must work from the text it is given and not wait for
 * a turn. Bad input is thrown as a ToolError, with one message for the model and a short summary.
 */
import { getNewText, getStrictBool, getString } from "./arguments";
import { changeNote, findNote } from "./note-changes";
import { truncatePreview } from "./previews";
import {
  type AiTool,
  defineTools,
  succeeded,
  type ToolArguments,
  ToolError,
  type ToolExecution,
} from "./registry";
import { buildRegex, type ReplaceCall, replaceAll } from "./replacing";
import {
  type EditCall,
  editAsShown,
  type InsertCall,
  insertAtAnchor,
  type MoveCall,
  moveBlock,
  type Position,
  replacePassage,
} from "./text-edits";

/**
 * The one tool here that passes its hook context on to changeNote, so the "preWrite" and
 * "postWrite" hooks, and with them the backups beside the note, belong to its edits alone.
 */
const editNote: AiTool<EditCall> = {
  name: "edit_note",
  parse: (args) => ({
    path: getString(args, "path"),
    oldString: getString(args, "old_string"),
    newString: getNewText(args, "new_string", "Edit"),
  }),
  async execute(call, context, hookContext) {
    const { path, oldString, newString } = call;
    const note = await findNote(context, path, "Edit");
    // Empty text would be found at every place in the note, so it could not say which passage is
    // meant. An empty new string isn't refused here.
    requireText(
      oldString,
      "Error: old_string is empty. edit_note cannot match empty text. To clear a note completely, call clear_note(path) instead. To delete the note entirely, call delete_note(path).",
      "Edit failed: empty old_string",
    );
    await changeNote(note, (text) => editAsShown(text, call, replacePassage), { hookContext });
    // Both lengths are those of the call's strings: "cat" to "horse" gives 3 and 5. What a
    // "preWrite" hook adds is not counted.
    return succeeded(
      `Edited "${path}". Replaced ${oldString.length} chars with ${newString.length} chars.`,
      `Edited ${path}`,
    );
  },
  // Made from the call alone without reading the note, so it can show an edit whose old text the
  // note doesn't have.
  preview: ({ path, oldString, newString }) => ({
    preview: [
      `Edit "${path}":`,
      "",
      "Replace:",
      truncatePreview(oldString),
      "",
      "With:",
      truncatePreview(newString),
    ].join("\n"),
  }),
};

const moveBlockTool: AiTool<MoveCall> = {
  name: "move_block",
  parse: (args) => ({
    path: getString(args, "path"),
    block: getString(args, "block"),
    destinationAnchor: getString(args, "destination_anchor"),
    position: readPosition(args, "Move"),
  }),
  // The order of the tests decides which error the model sees: first the path, then the block,
  // then the anchor. None of them needs the note's text.
  async execute(call, context) {
    const { path, block, destinationAnchor, position } = call;
    const note = await findNote(context, path, "Move");
    requireText(
      block,
      "Error: block is empty. Provide the exact text to relocate.",
      "Move failed: empty block",
    );
    requireText(
      destinationAnchor,
      "Error: destination_anchor is empty. Provide a unique line near where the block should land (e.g. a heading).",
      "Move failed: empty anchor",
    );
    // Catches only an anchor equal to the whole block. An anchor that is merely part of the block
    // passes here and reaches moveBlock.
    if (block === destinationAnchor) {
      throw new ToolError(
        "Error: block and destination_anchor are identical. Pick an anchor that is OUTSIDE the block being moved (a sibling line or surrounding heading).",
        "Move failed: anchor equals block",
      );
    }
    // Without a hook context no backup is kept beside the note, but changeNote still takes a
    // snapshot of the old text before it writes.
    await changeNote(note, (text) => editAsShown(text, call, moveBlock));
    return succeeded(
      `Moved a ${block.length}-char block ${position} the anchor in "${path}".`,
      `Moved block in ${path}`,
    );
  },
  preview: ({ path, block, destinationAnchor, position }) => ({
    preview: [
      `Move within "${path}":`,
      "",
      "Block to move:",
      truncatePreview(block),
      "",
      `Insert ${position.toUpperCase()} anchor:`,
      truncatePreview(destinationAnchor),
    ].join("\n"),
  }),
};

const insertAtAnchorTool: AiTool<InsertCall> = {
  name: "insert_at_anchor",
  parse: (args) => ({
    path: getString(args, "path"),
    anchor: getString(args, "anchor"),
    position: readPosition(args, "Insert"),
    content: getString(args, "content"),
  }),
  // Both the anchor and the content must have text, but only the empty string is refused: a
  // content of one line break goes through.
  async execute(call, context) {
    const { path, anchor, position, content } = call;
    const note = await findNote(context, path, "Insert");
    requireText(
      anchor,
      "Error: anchor is empty. Provide a unique line/text near where the new content should land.",
      "Insert failed: empty anchor",
    );
    requireText(
      content,
      "Error: content is empty. Provide the text to insert.",
      "Insert failed: empty content",
    );
    await changeNote(note, (text) => editAsShown(text, call, insertAtAnchor));
    return succeeded(
      `Inserted ${content.length} chars ${position} the anchor in "${path}".`,
      `Inserted ${content.length} chars in ${path}`,
    );
  },
  preview: ({ path, anchor, position, content }) => ({
    preview: [
      `Insert in "${path}":`,
      "",
      `${position.toUpperCase()} anchor:`,
      truncatePreview(anchor),
      "",
      "Content:",
      truncatePreview(content),
    ].join("\n"),
  }),
};

/**
 * Unlike the other three it has no preview, and finding nothing counts as success instead of an
 * error.
 */
const findAndReplace: AiTool<ReplaceCall> = {
  name: "find_and_replace",
  // Absent or empty flags become "gm". Case counts unless `case_sensitive` is exactly `false`, so
  // a missing value or the string "false" leaves the search case-sensitive.
  parse: (args) => ({
    path: getString(args, "path"),
    find: getString(args, "find"),
    replace: getNewText(args, "replace", "Replace"),
    regex: getStrictBool(args, "regex"),
    flags: getString(args, "flags") || "gm",
    caseSensitive: args.case_sensitive !== false,
  }),
  async execute(call, context) {
    const note = await findNote(context, call.path, "Replace");
    requireText(
      call.find,
      "Error: find is empty. Provide the text or pattern to search for.",
      "Replace failed: empty find",
    );
    // Built before changeNote is called, so that a pattern that throws here does so before the
    // note is read or a snapshot taken.
    const pattern = buildRegex(call);
    // Carries the count out of the callback, as changeNote returns nothing. Each pass replaces it
    // whole, so after a retry it tells of the last text read and doesn't add up.
    let outcome = { count: 0, isChanged: false };
    await changeNote(note, async (text) => {
      const { count, text: newText } = await replaceAll(text, pattern, call);
      outcome = { count, isChanged: newText !== text };
      // `null` spares the note a snapshot, a write and a broadcast. Replacing "a" by "a" in
      // "banana" has three matches but no change, and so ends here.
      return outcome.isChanged ? newText : null;
    });
    return tellReplaced(outcome, call);
  },
};

/** What changes the text within a note. */
export const NOTE_EDIT_TOOLS = defineTools("fs", "sequential", [
  editNote,
  moveBlockTool,
  insertAtAnchorTool,
  findAndReplace,
]);

/** Having found nothing, or changed nothing, is no failure. */
function tellReplaced(
  { count, isChanged }: { count: number; isChanged: boolean },
  { path, find, regex }: ReplaceCall,
): ToolExecution {
  // Must come before the test for a change: without matches the text is unchanged too, and the
  // model would be told that its pattern had matched 0 times.
  if (count === 0) {
    const [kind, other] = regex ? ["pattern", "pattern"] : ["text", "string"];
    return succeeded(
      `No matches for ${kind} ${JSON.stringify(find)} in "${path}". The note was not modified — pick a different ${other} or call read_note to see the current bytes.`,
      `Replace: 0 matches in ${path}`,
    );
  }
  if (!isChanged) {
    return succeeded(
      `Pattern matched ${count} time(s) in "${path}" but the replacement produced no actual changes (replace text equals what was matched).`,
      `Replace: no-op (${count} matches)`,
    );
  }
  return succeeded(
    `Replaced ${count} occurrence${count === 1 ? "" : "s"} in "${path}".`,
    `Replaced ${count} in ${path}`,
  );
}

/**
 * Takes the two words exactly as spelled, so "Before" is refused. It throws while the arguments
 * are parsed, before `execute` has a call to work on.
 */
function readPosition(args: ToolArguments, prefix: string): Position {
  const position = getString(args, "position");
  if (position === "before" || position === "after") return position;
  throw new ToolError(
    'Error: position must be "before" or "after".',
    `${prefix} failed: invalid position`,
  );
}

/**
 * White space counts as text here, since a passage or an anchor may consist of it.
 */
function requireText(text: string, message: string, summary: string): void {
  if (text === "") throw new ToolError(message, summary);
}
