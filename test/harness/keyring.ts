import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { endAfterwards } from "./endings";
import { makeTemporaryFolder } from "./temporary-folder";

/** Whether there is a real keychain to test with: `npm test` installs it where it can. */
export const hasKeyring = ["gnome-keyring-daemon", "dbus-run-session"].every(
  (program) => !spawnSync(program, ["--version"], { stdio: "ignore" }).error,
);

/** Starts Linux's keychain, unlocked and empty. Who gets the returned variable finds it. */
export async function startKeyring(): Promise<{ DBUS_SESSION_BUS_ADDRESS: string }> {
  const folder = await makeTemporaryFolder();
  const script = `printf test | gnome-keyring-daemon --unlock --components=secrets > /dev/null
    echo "$DBUS_SESSION_BUS_ADDRESS"
    exec cat`;
  const session = spawn("dbus-run-session", ["--", "sh", "-c", script], {
    env: { ...process.env, HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder },
    stdio: ["pipe", "pipe", "ignore"],
  });
  const ended = once(session, "close");
  endAfterwards(() => {
    session.stdin.end();
    return ended;
  });
  const [address] = await once(session.stdout.setEncoding("utf8"), "data");
  return { DBUS_SESSION_BUS_ADDRESS: address.trim() };
}
