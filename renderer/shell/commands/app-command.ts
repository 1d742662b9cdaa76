/** Something that the window can be asked to do by its name: from the palette, the menu or a note. */
export interface AppCommand {
  /** An area and a verb, such as "vault:new-note". Menu and palette know the command by it. */
  id: string;
  name: string;
  /** One sentence below the name. */
  description?: string;
  category: CommandCategory;
  /** The keys that do the same, as the palette shows them: "⌘⇧G". It binds nothing. */
  hotkey?: string;
  /** Whether the editor's slash menu offers it, too. */
  slash?: boolean;
  /** Reports its failures itself. Nobody waits for it. */
  action: () => unknown;
}

type CommandCategory =
  "Navigate" | "File" | "Insert" | "View" | "Topics" | "App" | "Library" | "Study" | "Note";
