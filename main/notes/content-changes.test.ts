/*
 * Checks on a real file, with a spy on the broadcast, that the program's own text stays
 * unannounced and a foreign one is announced.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { broadcast } from "../frame/windows";
import { announceForeignChange, noteOwnWrite } from "./content-changes";

vi.mock("../frame/windows", { spy: true });

test("announces what another program writes right after our own write", async () => {
  const note = join(await makeTemporaryFolder(), "Ruth.md");
  await writeFile(note, "\uFEFFours"); // a byte-order mark is no part of the text
  await noteOwnWrite(note, "ours");
  await announceForeignChange(note);
  expect(broadcast).not.toHaveBeenCalled();

  await writeFile(note, "theirs");
  // The file's state is read after the foreign write and so matches the record; only the digest
  // gives the other text away.
  await noteOwnWrite(note, "ours");
  await announceForeignChange(note);
  expect(broadcast).toHaveBeenCalledWith("study:file-content-changed", note);
});
