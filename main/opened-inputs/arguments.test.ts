/*
 * Feeds argument lists to `collectInputs` and compares the notes and links that it sorts out.
 * Notes come back as full paths and links as they were written, each list in the order of the
 * arguments.
 */
import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { collectInputs } from "./arguments";

/**
 * Resolved, so that it has a drive letter on Windows, as the expected paths do.
 */
const HERE = resolve("/here");
const LINK = "quillmarsh:bible?ref=John+3:16";

// The broken escape "%zz" makes the address fail on every system, even on Windows, where a host
// name alone is allowed. It then becomes an empty string, which is no note's name.
test.each([
  ["a note from the folder of its launch", ["Kin.md"], [resolve(HERE, "Kin.md")], []],
  [
    "any case and both extensions",
    ["A.MD", "/b.Markdown"],
    [resolve(HERE, "A.MD"), resolve("/b.Markdown")],
    [],
  ],
  [
    "notes and links, each in their order",
    [LINK, "b.md", "", "OBSIDIAN:open", "a.md"],
    [resolve(HERE, "b.md"), resolve(HERE, "a.md")],
    [LINK, "OBSIDIAN:open"],
  ],
  [
    "an address as file managers give it",
    [pathToFileURL(resolve("/a & b%.md")).href],
    [resolve("/a & b%.md")],
    [],
  ],
  [
    "no other file, and none of another machine",
    ["a.txt", "md", "ftp:a.txt", "file://far/%zz.md"],
    [],
    [],
  ],
  ["no option", ["--user-data-dir=/a.md", "-x.md"], [], []],
  [
    "no option behind two hyphens",
    ["--no-window", "--", "--x.md", LINK],
    [resolve(HERE, "--x.md")],
    [LINK],
  ],
])("takes %s", (_name, args, paths, links) => {
  expect(collectInputs({ args, workingFolder: HERE })).toEqual({ paths, links });
});
