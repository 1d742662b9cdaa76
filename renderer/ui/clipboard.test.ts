import { afterEach, expect, test, vi } from "vitest";

afterEach(() => vi.unstubAllGlobals());

const works = async () => {};
const refuses = () => Promise.reject(new Error("Write permission denied."));

test.each([
  ["by the window", { writeText: works }, refuses, true],
  ["by the back end where the window may not", { writeText: refuses }, works, true],
  ["by the back end where the window has no clipboard", undefined, works, true],
  ["by neither", { writeText: refuses }, refuses, false],
])("a text is copied %s", async (_name, clipboard, writeText, isCopied) => {
  vi.resetModules();
  vi.stubGlobal("navigator", { clipboard });
  vi.stubGlobal("window", { api: { clipboard: { writeText } } });
  const { copyToClipboard } = await import("./clipboard");
  expect(await copyToClipboard("John 3:16")).toBe(isCopied);
});
