import { expect, test } from "vitest";
import { AI_SLASH_COMMANDS, isAiSlashCommandId } from "./slash-commands";

test("knows its own ids, and no other", () => {
  expect(AI_SLASH_COMMANDS.filter(({ id }) => isAiSlashCommandId(id))).toHaveLength(29);
  const others = [
    "slash:Heading-1",
    "slash:heading-7",
    "bold",
    "slash:",
    "",
    null,
    7,
    ["slash:bold"],
  ];
  expect(others.filter(isAiSlashCommandId)).toEqual([]);
});
