import type { ToolContext } from "../../main/ai/tools/registry";
import { runTool } from "../../main/ai/tools/runner";
import { linkIndex } from "../../main/links/service";

/** What the assistant's tools get. Without more of it no study is open. */
export function makeToolContext(more: Partial<ToolContext> = {}): ToolContext {
  return {
    studyRoot: "",
    graph: linkIndex,
    activeTranslation: "kjv",
    availableTranslations: [],
    ...more,
  };
}

/** Calls a tool as a model does. */
export function callTool(context: ToolContext, tool: string, args: object = {}) {
  return runTool(tool, JSON.stringify(args), context);
}
