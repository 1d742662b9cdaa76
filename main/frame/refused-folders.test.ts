/*
 * Checks that a refusal by macOS names the place to allow, and that other errors keep their
 * message. The platform is handed in, so the cases don't depend on the system they run on.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { iCloudFolder } from "./folders";
import { explainRefusal } from "./refused-folders";

test.each([
  ["a study in the documents", "EPERM", join(homedir(), "Documents/Ruth"), "“Documents”"],
  ["one in the cloud", "EPERM", join(iCloudFolder(), "Ruth"), "“iCloud Drive”"],
  ["one on another disk", "EPERM", "/Volumes/Stick/Ruth", "“Stick”"],
  ["a folder of the system", "EPERM", "/System/Ruth", null],
  ["another person's folder", "EACCES", join(homedir(), "Documents/Ruth"), null],
])("says where macOS can let the program into %s", (_what, code, path, name) => {
  const error = Object.assign(new Error("as it was"), { code });
  const { message } = explainRefusal(error, path, "darwin");
  expect(message).toContain(name ? `the terminal into ${name}. Allow it in System` : "as it was");
  // Elsewhere the same error object comes back, whatever its code or path.
  expect(explainRefusal(error, path, "linux")).toBe(error);
});
