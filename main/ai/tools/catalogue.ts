/** A tool as the model is told of it. */
export interface AiToolDefinition {
  name: string;
  description: string;
  /** JSON schema of the arguments. */
  parameters: Record<string, unknown>;
  /** Waits for the person's click before each call. */
  requiresApproval?: boolean;
  destructive?: boolean;
}

/** Everything that a model can ask for. */
export const AI_TOOLS: readonly AiToolDefinition[] = [];

/** Those to offer in a turn, in the catalogue's order. */
export function offeredTools(allowList?: readonly string[]): readonly AiToolDefinition[] {
  return allowList ? AI_TOOLS.filter(({ name }) => allowList.includes(name)) : AI_TOOLS;
}
