import { defineConfig } from "vitest/config";

const WINDOW_TESTS = "test/window/**/*.test.ts";
/** What a browser does against the clock: it ends a closing page, or draws a graph without a card. */
const TIMED_TESTS = ["test/window/bridge.test.ts", "test/window/graph.test.ts"];

export default defineConfig({
  test: {
    environment: "node",
    // For a machine on which several people test at once: it is slow then, not wrong.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    // A browser that gets no time may miss a click; a real fault is there again.
    retry: 2,
    onUnhandledError(error) {
      // What a failed test has left waiting in its page. The failure itself has been told.
      return !/page\.evaluate|has been closed/.test(error.message ?? "");
    },
    projects: [
      {
        extends: true,
        test: {
          name: "parts",
          include: ["**/*.test.{ts,tsx}"],
          exclude: ["node_modules", "build", WINDOW_TESTS],
          globalSetup: "scripts/bible/provide-text.mjs",
        },
      },
      {
        extends: true,
        test: {
          name: "window",
          include: [WINDOW_TESTS],
          exclude: TIMED_TESTS,
          globalSetup: "scripts/provide-build.mjs",
          // Each runs the whole program, and a browser that starts keeps two cores busy.
          maxWorkers: 4,
          sequence: { groupOrder: 1 }, // after the parts, which have workers of their own number
        },
      },
      {
        extends: true,
        test: {
          name: "timed",
          include: TIMED_TESTS,
          globalSetup: "scripts/provide-build.mjs",
          maxWorkers: 1, // the machine is theirs alone
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
