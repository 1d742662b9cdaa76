import type { Api } from "../../../shared/bridge-contract";
import { COMMANDS } from "../../../shared/commands";
import type { HotkeyMap } from "../../../shared/settings";
import type { Commands } from "./commands";

interface MenuDeps {
  menu: Pick<Api["menu"], "onCommand" | "setCommands">;
  commands: Commands;
  getHotkeys: () => HotkeyMap;
}

/** Makes the menu run the window's commands, and tells it which can. Returns the way to end it. */
export function connectMenu({ menu, commands, getHotkeys }: MenuDeps): () => void {
  const ids = COMMANDS.map(({ id }) => id);
  menu.setCommands(() => [ids.filter(commands.canRun), getHotkeys()]);
  return menu.onCommand((id) => {
    const command = ids.find((known) => known === id);
    if (command) commands.run(command);
  });
}
