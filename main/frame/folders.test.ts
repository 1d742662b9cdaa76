import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, normalize, resolve } from "node:path";
import { expect, test } from "vitest";
import { chooseFolders } from "./folders";

const nothingAsked = { args: [], workingFolder: "/work" };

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
    documents: normalize("/home/ann/Documents"),
  });
});

test("the documents lie where the person's language has them", () => {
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
  expect(chooseFolders(nothingAsked, system).documents).toBe(resolve("/home/ann/Dokumente"));
  rmSync(config, { recursive: true });
});

test.each([
  ["--user-data-dir=data", "/work/data"],
  ["--user-data-dir=/else where/data", "/else where/data"],
  ["--user-data-dir=a=b", "/work/a=b"],
])("%s means %s", (arg, userData) => {
  expect(chooseFolders({ args: ["note.md", arg], workingFolder: "/work" }).userData).toBe(
    resolve(userData),
  );
});

test.each(["--user-data-dir=", "--documents-dir"])("%s lacks a folder", (arg) => {
  expect(() => chooseFolders({ args: [arg], workingFolder: "/work" })).toThrow("name the folder");
});
