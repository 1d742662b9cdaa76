import type { Api } from "../../../shared/bridge-contract";
import { COMMANDS } from "../../../shared/commands";
import type { Store } from "../../stores/store";
import type { Commands } from "./commands";

interface MenuDeps {
  menu: Pick<Api["menu"], "onCommand" | "setCommands">;
  commands: Commands;
  /** On which it depends what the commands can do. */
  stores: readonly Pick<Store<unknown>, "subscribe">[];
}

/** Makes the menu run the window's commands, and tells it which can. Returns the way to end it. */
export function connectMenu({ menu, commands, stores }: MenuDeps): () => void {
  const ids = COMMANDS.map(({ id }) => id);
  const nameCommands = () => menu.setCommands(ids.filter(commands.canRun));
  nameCommands();
  const endings = [
    menu.onCommand((id) => {
      const command = ids.find((known) => known === id);
      if (command) commands.run(command);
    }),
    ...stores.map((store) => store.subscribe(nameCommands)),
  ];
  return () => {
    for (const end of endings) end();
  };
}
