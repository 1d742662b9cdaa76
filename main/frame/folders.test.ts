/*
 * Checks how the program's folders are settled from launch arguments, environment and system, and
 * how a person's own folders are looked up. Each case passes in a made-up system or made-up export
 * text, so the outcome doesn't hang on the machine's real home or registry. Expected paths go
 * through `normalize` or `resolve`, since the code under test joins with the separators of the
 * machine it runs on.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, normalize, resolve } from "node:path";
import { expect, test } from "vitest";
import { type ExplorerFolder, readExportedFolder } from "./explorer-folders";
import { chooseFolders, personalFolder } from "./folders";

const nothingAsked = { args: [], workingFolder: "/work" };

// The third row holds a relative XDG_CONFIG_HOME, which is passed over in favour of `.config` in
// the home folder.
test.each([
  ["linux", {}, "/home/ann/.config/Quillmarsh"],
  ["linux", { XDG_CONFIG_HOME: "/conf" }, "/conf/Quillmarsh"],
  ["linux", { XDG_CONFIG_HOME: "not/absolute" }, "/home/ann/.config/Quillmarsh"],
  ["darwin", {}, "/home/ann/Library/Application Support/Quillmarsh"],
  ["win32", { APPDATA: "/roaming" }, "/roaming/Quillmarsh"],
] as const)("on %s with %o the user data lies in %s", (platform, env, userData) => {
  const system = { platform, env, home: "/home/ann" };
  expect(chooseFolders(nothingAsked, system)).toEqual({
    userData: normalize(userData),
    documents: null,
  });
});

test("the documents lie where the person's language has them", async () => {
  const config = mkdtempSync(join(tmpdir(), "quillmarsh-test-"));
  writeFileSync(
    join(config, "user-dirs.dirs"),
    '# a comment\nXDG_DESKTOP_DIR="$HOME/Schreibtisch"\nXDG_DOCUMENTS_DIR="$HOME/Dokumente"\n',
  );
  const system = {
    platform: "linux" as const,
    env: { XDG_CONFIG_HOME: config },
    home: "/home/ann",
  };
  expect(await personalFolder("Documents", system)).toBe(resolve("/home/ann/Dokumente"));
  // The file has no line for downloads, so the usual folder in the home is the answer.
  expect(await personalFolder("Downloads", system)).toBe(normalize("/home/ann/Downloads"));
  rmSync(config, { recursive: true });
});

test("the documents lie where OneDrive keeps them for Explorer", () => {
  const bytes = Buffer.from("%USERPROFILE%\\OneDrive\\Müller\0", "utf16le").toString("hex");
  const hex = (bytes.match(/../g) ?? []).join(",");
  // Two digits and a comma make three characters per byte, so this cuts right after a comma. Here
  // 60 bytes give 179 characters, and 179 - 2 - 60 = 117 puts 39 bytes on the first line and 21 on
  // the second.
  const half = hex.length - (hex.length % 3) - 60;
  const exported = [
    "Windows Registry Editor Version 5.00\r\n\r\n[HKEY_CURRENT_USER\\Software]",
    `"Personal"=hex(2):${hex.slice(0, half)}\\\r\n  ${hex.slice(half)}`,
    '"Desktop"="D:\\\\Ann\\\\Desktop"\r\n',
  ].join("\r\n");
  const find = (folder: ExplorerFolder) =>
    readExportedFolder(exported, folder, { USERPROFILE: "C:\\Users\\Ann" });
  expect(find("Documents")).toBe("C:\\Users\\Ann\\OneDrive\\Müller");
  expect(find("Desktop")).toBe("D:\\Ann\\Desktop");
  expect(find("Downloads")).toBeNull();
});

// Only the text up to the first equals sign is cut off, so `a=b` stays whole.
test.each([
  ["--user-data-dir=data", "/work/data"],
  ["--user-data-dir=/else where/data", "/else where/data"],
  ["--user-data-dir=a=b", "/work/a=b"],
])("%s means %s", (arg, userData) => {
  expect(chooseFolders({ args: ["note.md", arg], workingFolder: "/work" }).userData).toBe(
    resolve(userData),
  );
});

// Without an equals sign the slice starts past the end and gives empty text too, so both spellings
// end in the same error.
test.each(["--user-data-dir=", "--documents-dir"])("%s lacks a folder", (arg) => {
  expect(() => chooseFolders({ args: [arg], workingFolder: "/work" })).toThrow("name the folder");
});
