import { provideBuild } from "./builds.mjs";

/** Runs once before the tests that drive the built program, so that they find it up to date. */
export async function setup() {
  await provideBuild();
}
