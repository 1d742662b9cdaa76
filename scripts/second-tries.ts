import type { TestModule } from "vitest/node";

/** Names behind all else the tests that have passed only at a further try: each may have found a fault. */
export default class SecondTries {
  onTestRunEnd(modules: readonly TestModule[]): void {
    const late = modules.flatMap((module) =>
      [...module.children.allTests("passed")]
        .filter((test) => (test.diagnostic()?.retryCount ?? 0) > 0)
        .map((test) => `  ${module.relativeModuleId} > ${test.fullName}`),
    );
    if (late.length > 0) console.log(`Passed only at a further try:\n${late.join("\n")}`);
  }
}
