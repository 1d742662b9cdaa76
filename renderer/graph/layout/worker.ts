import { createLayout } from "./layout";
import type { GraphWorkerEvent, GraphWorkerRequest } from "./messages";

// A thread of its own, started by `GraphScene`. Its messages are told in `messages.ts`.

const answer = createLayout((event: GraphWorkerEvent) => postMessage(event));

addEventListener("message", ({ data }: MessageEvent<GraphWorkerRequest>) => answer(data));
