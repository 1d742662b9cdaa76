import { mkdtemp, realpath, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { endAfterwards, type Lifetime } from "./endings";

/** An empty folder that goes when the test is over, or with all tests of the file. */
export async function makeTemporaryFolder(lifetime: Lifetime = "test"): Promise<string> {
  // The real path, as macOS has its temporary folder behind a link.
  const folder = await mkdtemp(join(await realpath(tmpdir()), "quillmarsh-test-"));
  endAfterwards(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }), lifetime);
  return folder;
}
