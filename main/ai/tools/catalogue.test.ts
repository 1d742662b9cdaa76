/*
 * Holds the catalogue of tools against the registry, the slash commands and a size limit, so that
 * what the model is told agrees with what can run. The tests share one real registry: the second
 * test only spies on it and leaves it empty, and the last one needs it empty at first, then fills
 * it without undoing that. A test that relies on an empty registry therefore has to come before
 * the last.
 */
import { expect, test, vi } from "vitest";
import { AI_SLASH_COMMANDS } from "../../../shared/ai/slash-commands";
import { registerAllTools } from "./all-tools";
import { AI_TOOLS, getAiToolDef, isAiToolName, offeredTools } from "./catalogue";
import { toolRegistry } from "./registry";

test("leaves a small model room to answer, as all of it goes out with every turn", () => {
  const sent = AI_TOOLS.map(({ name, description, parameters }) => ({
    type: "function",
    function: { name, description, parameters },
  }));
  // Counts UTF-8 bytes, not characters, so a curly quote weighs three.
  expect(Buffer.byteLength(JSON.stringify(sent))).toBeLessThan(20_000);
});

test("has each tool that can run once, and only those", () => {
  const register = vi.spyOn(toolRegistry, "register").mockImplementation(() => {});
  registerAllTools();
  // Read before the restore, which also clears the recorded calls.
  const registered = register.mock.calls.map(([{ name }]) => name);
  register.mockRestore();
  expect(AI_TOOLS.map(({ name }) => name).sort()).toEqual(registered.sort());
  // Fails on a name listed twice: the map keeps the later entry, so the earlier one no longer
  // finds itself.
  expect(AI_TOOLS.every((tool) => getAiToolDef(tool.name) === tool)).toBe(true);
  // An object used as the lookup would accept "toString" by inheritance and turn ["read_note"]
  // into a matching key.
  expect(["Read_note", "", "toString", null, ["read_note"]].filter(isAiToolName)).toEqual([]);
});

test("has the person asked before notes are deleted or written in number", () => {
  const asking = AI_TOOLS.filter((tool) => tool.requiresApproval);
  expect(asking.map(({ name, destructive = false }) => [name, destructive])).toEqual([
    ["create_note_pack", false],
    ["delete_note", true],
  ]);
});

test("closes every object of a schema, and names only members that there are", () => {
  const objects: Record<string, unknown>[] = [];
  // The replacer serves only to walk the tree. It has to return each value, or the walk would not
  // reach nested schemas such as the items of create_note_pack.
  JSON.stringify(AI_TOOLS, (_key, value) => {
    if (value?.type === "object") objects.push(value);
    return value;
  });
  expect(objects.length).toBeGreaterThanOrEqual(AI_TOOLS.length);
  for (const { properties, required, additionalProperties } of objects) {
    expect(additionalProperties).toBe(false);
    if (required !== undefined) expect(required).not.toEqual([]);
    expect(Object.keys(properties as object)).toEqual(
      expect.arrayContaining((required as string[]) ?? []),
    );
  }
});

test("lists the slash commands as they are", () => {
  const tool = getAiToolDef("apply_slash_command");
  const ids = AI_SLASH_COMMANDS.map(({ id }) => id);
  expect(tool?.parameters.properties).toEqual({ id: { type: "string", enum: ids } });
  const lines = AI_SLASH_COMMANDS.map(({ id, description }) => `- ${id}: ${description}`);
  expect(tool?.description.split("\n").slice(4)).toEqual(lines);
});

test("offers what can run, in its own order, and of that what was asked for", () => {
  const names = (allowList?: string[]) => offeredTools(allowList).map(({ name }) => name);
  expect(names()).toEqual([]);
  for (const name of ["delete_note", "get_verse", "read_note"]) {
    const execute = async () => ({ ok: true, result: "", summary: "" });
    toolRegistry.register({ name, kind: "fs", parallelGroup: "read", parse: () => {}, execute });
  }
  expect(names()).toEqual(["read_note", "get_verse", "delete_note"]);
  // "open_note" is in the catalogue but not registered, "fly" is in neither, and both drop out
  // without an error.
  expect(names(["delete_note", "open_note", "fly", "read_note"])).toEqual([
    "read_note",
    "delete_note",
  ]);
  expect(names([])).toEqual([]);
});
