/*
 * Checks where an engine's program is looked for and which environment it gets, with the platform
 * passed in as an argument instead of taken from the machine. Nothing is started and no file needs
 * to exist, as only paths and variables are compared.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setAppFolders } from "../frame/folders";
import { whisperEnv } from "../transcription/engine";
import { enginePlaces, withLibraries } from "./programs";

beforeEach(() => setAppFolders({ userData: "/u", documents: "/d", resources: "/app" }));
afterEach(() => vi.unstubAllEnvs());

// Paths are joined with the separator of the machine that runs the test, so the expected slashes
// rule out Windows. Any processor but arm64 gets the x64 folder, as riscv64 shows.
test.runIf(process.platform !== "win32").each([
  [
    "linux",
    "x64",
    ["/app/llama/linux-x64/llama-server", "/usr/local/bin/llama-server", "/usr/bin/llama-server"],
  ],
  [
    "linux",
    "riscv64",
    ["/app/llama/linux-x64/llama-server", "/usr/local/bin/llama-server", "/usr/bin/llama-server"],
  ],
  [
    "darwin",
    "arm64",
    [
      "/app/llama/darwin-arm64/llama-server",
      "/opt/homebrew/bin/llama-server",
      "/usr/local/bin/llama-server",
    ],
  ],
  ["win32", "x64", ["/app/llama/win32-x64/llama-server.exe"]],
] as const)("on %s (%s) a program is looked for in its order", (platform, arch, places) => {
  const found = enginePlaces("llama", { platform, arch });
  expect(found.map(({ path }) => path)).toEqual(places);
});

test.runIf(process.platform !== "win32")("libraries are found beside the own copy alone", () => {
  vi.stubEnv("LD_LIBRARY_PATH", "/before");
  // An empty value counts as none: the result is the folder alone, without a colon after it.
  vi.stubEnv("DYLD_LIBRARY_PATH", "");
  expect(withLibraries("/lib", { platform: "linux" }).LD_LIBRARY_PATH).toBe("/lib:/before");
  const own = { path: "/app/whisper-cli", libraryFolder: "/app" };
  expect(whisperEnv(own, "darwin")).toMatchObject({
    DYLD_LIBRARY_PATH: "/app/lib",
    GGML_BACKEND_PATH: "/app/lib/libggml-metal.so",
  });
  // `toBe` asks for the very same object: without a library folder, or on Windows, the environment
  // is passed on uncopied.
  expect(whisperEnv({ ...own, libraryFolder: null }, "darwin")).toBe(process.env);
  expect(withLibraries("/lib", { platform: "win32" })).toBe(process.env);
});
