import { readFile, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import type { Lifetime } from "./endings";
import { makeTemporaryFolder } from "./temporary-folder";

/** Stands in for the system's opener: it writes down what it should open, and opens nothing. */
export interface Opener {
  /** For the program that is to use it. */
  env: Record<string, string>;
  /** Addresses and files, in the order in which they arrived. */
  opened(): Promise<string[]>;
}

export async function makeOpener(lifetime?: Lifetime): Promise<Opener> {
  const folder = await makeTemporaryFolder(lifetime);
  const list = join(folder, "opened");
  const script = `#!/bin/sh\nfor last; do :; done\necho "$last" >> "${list}"\n`;
  // The opener of Linux asks `run-mailcap` about files; macOS has its own, `open`.
  for (const name of ["browser", "run-mailcap", "open"]) {
    await writeFile(join(folder, name), script, { mode: 0o755 });
  }
  // The desktop's own file manager stays away, so a file is revealed by opening its folder.
  await writeFile(join(folder, "dbus-send"), "#!/bin/sh\nexit 1\n", { mode: 0o755 });
  return {
    env: {
      PATH: [folder, process.env.PATH].join(delimiter),
      // Where there is no desktop, the opener of Linux turns to this browser.
      BROWSER: join(folder, "browser"),
      XDG_CURRENT_DESKTOP: "X-Generic",
      DISPLAY: "",
      WAYLAND_DISPLAY: "",
    },
    async opened() {
      const lines = await readFile(list, "utf8").catch(() => ""); // nothing yet
      return lines.split("\n").slice(0, -1);
    },
  };
}
