/*
 * Checks the Linux registration by running the start script in a real shell and comparing lines of
 * the desktop entry as text. The Windows registration runs on any system, because its program
 * runner is replaced by one that keeps values in a map.
 */
import { execFileSync } from "node:child_process";
import { chmod, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { desktopEntry, startScript } from "./linux";
import { registerOnWindows } from "./windows";

test.runIf(process.platform === "linux")("the start script passes links on whole", async () => {
  // The apostrophe would end a shell quote too early, and an unquoted $HOME would be replaced by
  // its value.
  const folder = join(await makeTemporaryFolder(), "Ann's & “my” $HOME");
  await mkdir(folder);
  const script = join(folder, "print.mjs");
  await writeFile(script, "console.log(JSON.stringify(process.argv.slice(2)))");
  const start = join(folder, "start");
  await writeFile(start, startScript({ program: process.execPath, script }));
  await chmod(start, 0o755);
  const link = 'quillmarsh:new?vault=a b&name="$(x)';
  // Node.js hands on what stands behind the script's name, so "--" arrives as the first argument.
  expect(JSON.parse(execFileSync(start, [link], { encoding: "utf8" }))).toEqual(["--", link]);
});

// In the last case quoting turns $ into \$ and \ into \\, then each backslash is doubled:
// \\$a\\\\b.
test.each([
  ["/home/ann/start", "Exec=/home/ann/start %U"],
  ["/home/ann b/100%/start", 'Exec="/home/ann b/100%%/start" %U'],
  ["/home/$a\\b", 'Exec="/home/\\\\$a\\\\\\\\b" %U'],
])("the desktop entry starts %s", (script, line) => {
  expect(desktopEntry(script, "/icon.png").split("\n")).toContain(line);
});

test("the Windows registry is written once for each place of the program", async () => {
  const registry = new Map<string, string>();
  let writes = 0;
  /** Does what `reg.exe` does. */
  async function run(_program: string, [verb, key = "", ...args]: string[]) {
    const name = args[0] === "/v" ? (args[1] as string) : "";
    // A failing query is what tells registerOnWindows that nothing is registered yet.
    if (verb === "query" && !registry.has(`${key} ${name}`)) throw new Error("not found");
    if (verb === "add") {
      registry.set(`${key} ${name}`, args[args.indexOf("/d") + 1] as string);
      writes++;
    }
    return { stdout: `    (Default)    REG_SZ    ${registry.get(`${key} ${name}`)}\r\n` };
  }
  await registerOnWindows({ program: "C:\\node.exe", script: "C:\\My files\\start.mjs" }, run);
  // The trailing space belongs to the map's key: the nameless value has an empty name behind it.
  const command = registry.get("HKCU\\Software\\Classes\\quillmarsh\\shell\\open\\command ");
  expect(command).toBe('conhost.exe --headless "C:\\node.exe" "C:\\My files\\start.mjs" -- "%1"');
  expect(registry.get("HKCU\\Software\\Classes\\quillmarsh URL Protocol")).toBe("");
  expect(registry.has("HKCU\\Software\\Classes\\.md ")).toBe(false); // the person's editor stays
  const firstWrites = writes;
  await registerOnWindows({ program: "C:\\node.exe", script: "C:\\My files\\start.mjs" }, run);
  expect(writes).toBe(firstWrites);
  // Another script path changes the open command, so the query no longer matches and all eight
  // values are written again.
  await registerOnWindows({ program: "C:\\node.exe", script: "D:\\start.mjs" }, run);
  expect(writes).toBe(2 * firstWrites);
});
