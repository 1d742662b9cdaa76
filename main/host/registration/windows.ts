import { execFile } from "node:child_process";
import { promisify } from "node:util";
import type { StartCommand } from "./registration";

/** A text in the person's own part of the registry. The value without a name is the key's own. */
interface RegistryValue {
  key: string;
  name: string;
  data: string;
}

type RunProgram = (program: string, args: string[]) => Promise<{ stdout: string }>;

const CLASSES = "HKCU\\Software\\Classes";
const NOTE = "Quillmarsh.Note";

/** Gives the program the links of its scheme, and a place in the "Open with" menu of notes. */
export async function registerOnWindows(
  command: StartCommand,
  run: RunProgram = promisify(execFile),
): Promise<void> {
  const values = registryValues(command);
  // The last one is written last: where it stands, all the others do.
  const last = values.at(-1) as RegistryValue;
  const known = await run("reg.exe", ["query", last.key, "/ve"]).catch(() => null);
  if (known?.stdout.includes(last.data)) return;
  for (const { key, name, data } of values) {
    const value = name === "" ? ["/ve"] : ["/v", name];
    await run("reg.exe", ["add", key, ...value, "/t", "REG_SZ", "/d", data, "/f"]);
  }
}

function registryValues({ program, script }: StartCommand): RegistryValue[] {
  // Else a black window would show with each click.
  const open = `conhost.exe --headless "${program}" "${script}" -- "%1"`;
  return [
    { key: `${CLASSES}\\${NOTE}`, name: "", data: "Note" },
    { key: `${CLASSES}\\${NOTE}\\shell\\open`, name: "FriendlyAppName", data: "Quillmarsh" },
    { key: `${CLASSES}\\${NOTE}\\shell\\open\\command`, name: "", data: open },
    { key: `${CLASSES}\\.md\\OpenWithProgids`, name: NOTE, data: "" },
    { key: `${CLASSES}\\.markdown\\OpenWithProgids`, name: NOTE, data: "" },
    { key: `${CLASSES}\\quillmarsh`, name: "", data: "URL:Quillmarsh" },
    { key: `${CLASSES}\\quillmarsh`, name: "URL Protocol", data: "" },
    { key: `${CLASSES}\\quillmarsh\\shell\\open\\command`, name: "", data: open },
  ];
}
