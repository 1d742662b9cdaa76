import { answerQuestion, type Draw } from "../drawing";
import type { DevTools } from "./dev-tools";
import type { Page } from "./page-guard";

/**
 * Where the drawings' code runs: in the page, but apart from its own scripts. They can't call it, and
 * don't hear what it says to the host.
 */
const WORLD = "overlay";
const ASK_HOST = "askHost";

interface Evaluation {
  result: { value?: unknown };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}

/** Draws over the window's page. */
export function createDraw(devTools: DevTools, { targetId, sessionId }: Page): Draw {
  const binding = { name: ASK_HOST, executionContextName: WORLD };
  devTools.tell("Runtime.addBinding", binding, sessionId);

  return async (drawing, questions) => {
    const world = await devTools.send<{ executionContextId: number }>(
      "Page.createIsolatedWorld",
      { frameId: targetId, worldName: WORLD },
      sessionId,
    );
    const contextId = world.executionContextId;
    const evaluate = (call: string) =>
      devTools.send<Evaluation>(
        "Runtime.evaluate",
        {
          expression: `import("/overlay.js").then((overlay) => overlay.${call})`,
          contextId,
          awaitPromise: true,
          returnByValue: true,
        },
        sessionId,
      );
    const stopListening = devTools.listen(async ({ method, params }) => {
      if (method !== "Runtime.bindingCalled" || params.executionContextId !== contextId) return;
      const answer = await answerQuestion(questions, JSON.parse(params.payload));
      // A long text is read faster as JSON than as a script.
      const text = JSON.stringify(JSON.stringify(answer));
      await evaluate(`receiveAnswer(JSON.parse(${text}))`).catch(() => {}); // nobody waits any more
    });

    try {
      const ask = `(question) => ${ASK_HOST}(JSON.stringify(question))`;
      const outcome = await evaluate(`draw(${JSON.stringify(drawing)}, ${ask})`).catch(() => null);
      if (!outcome) return null; // the page has gone away, or the whole window
      const { result, exceptionDetails } = outcome;
      if (!exceptionDetails) return result.value ?? null;
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    } finally {
      stopListening();
    }
  };
}
