import type { TranslationInfo } from "../../../shared/bible/records";
import type { LinkIndexService } from "../../links/service";

/** What a model has sent for a call: an object, with members of any type. */
export type ToolArguments = Record<string, unknown>;

/** How a call ended. */
export interface ToolExecution {
  /** Whether it did what was asked. Finding nothing is no failure. */
  ok: boolean;
  /** For the model. */
  result: string;
  /** One line for the window. */
  summary: string;
}

/** The outcome of a call that has done what was asked. */
export function succeeded(result: string, summary: string): ToolExecution {
  return { ok: true, result, summary };
}

/** How a tool tells of a failure that was to be expected, such as a path that leads nowhere. */
export class ToolError extends Error {
  override readonly name = "ToolError";
  /** What the model is told, so that it can do better. */
  readonly modelMessage: string;
  /** One line for the window. */
  readonly summary: string;

  constructor(modelMessage: string, summary: string) {
    super(modelMessage);
    this.modelMessage = modelMessage;
    this.summary = summary;
  }
}

/** What a tool gets besides its arguments; the same for all calls of a run. */
export interface ToolContext {
  /** Absolute; empty when no study is open. */
  studyRoot: string;
  graph: LinkIndexService;
  /** Id of the person's reading translation, in lower case. */
  activeTranslation: string;
  availableTranslations: TranslationInfo[];
  /** How many tokens the model can hold; 0 or left out when unknown. */
  contextLimit?: number;
}

/** The state of one call, which all edit hooks of the call share. */
export interface EditHookContext {
  readonly toolName: string;
  /** As the model sent them. */
  readonly originalArgs: ToolArguments;
  /** Those that the tool gets. */
  args: ToolArguments;
  /** Relative to the study. As the model sent it, whatever its type, until the note was read. */
  filePath: unknown;
  readonly studyRoot: string;
  /** How often a hook has had the call tried again. */
  retryCount: number;
  /** The note's text, before the tool ran and then after it. */
  fileContent?: string;
}

/** What a tool works on. Only "bible" and "editor" do without an open study. */
type ToolKind = "fs" | "bible" | "graph" | "graph-mutate" | "editor";

/** "read" may run beside other reading calls, "sequential" runs alone. */
export type ParallelGroup = "read" | "sequential";

/** One tool: how it reads its arguments, and what it does. */
export interface AiTool<Parsed = unknown> {
  /** Its name in the catalogue. */
  name: string;
  /** Looks at the arguments alone: it also runs before the person has allowed the call. */
  parse(args: ToolArguments): Parsed;
  /** Fails with a `ToolError`. */
  execute(
    parsed: Parsed,
    context: ToolContext,
    hookContext: EditHookContext,
  ): Promise<ToolExecution>;
  /** What the call would do, for the person who is to allow it. Changes nothing. */
  preview?(parsed: Parsed, context: ToolContext): ToolPreview | Promise<ToolPreview>;
}

export interface ToolPreview {
  preview: string;
}

export interface AiToolModule<Parsed = unknown> extends AiTool<Parsed> {
  kind: ToolKind;
  parallelGroup: ParallelGroup;
}

export function defineTools(
  kind: ToolKind,
  parallelGroup: ParallelGroup,
  tools: readonly AiTool[],
): AiToolModule[] {
  return tools.map((tool) => ({ ...tool, kind, parallelGroup }));
}

/** The tools that can run, by their names. */
class ToolRegistry {
  #modules = new Map<string, AiToolModule>();

  register(module: AiToolModule): void {
    if (this.#modules.has(module.name)) {
      throw new Error(`Duplicate AI tool registration: ${module.name}`);
    }
    this.#modules.set(module.name, module);
  }

  get(name: string): AiToolModule | undefined {
    return this.#modules.get(name);
  }

  groupOf(name: string): ParallelGroup {
    return this.get(name)?.parallelGroup ?? "sequential";
  }
}

export const toolRegistry = new ToolRegistry();
