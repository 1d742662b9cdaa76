import { createIpcHandler } from "../../main/frame/ipc";
import type { Api } from "../../shared/bridge-contract";
import { openPage } from "./page";
import { type BenchRow, once } from "./row";

const measureBridge = once(async () => {
  createIpcHandler("study:read-file", () => "In the beginning");
  createIpcHandler("study:write-attachment", (_sender, { relPath }) => ({ relPath }));
  const runInPage = await openPage();
  return runInPage(measureInPage);
});

export const rows: BenchRow[] = [
  {
    what: "a small request",
    limit: 1,
    unit: "ms",
    measure: async () => (await measureBridge()).requestMs,
  },
  {
    what: "300 MB of bytes",
    limit: 2,
    unit: "s",
    measure: async () => (await measureBridge()).bytesMs / 1000,
  },
  {
    what: "the window's longest pause meanwhile",
    limit: 50,
    unit: "ms",
    measure: async () => (await measureBridge()).longestPauseMs,
  },
];

interface Figures {
  requestMs: number;
  bytesMs: number;
  longestPauseMs: number;
}

/** The page's own. */
declare const api: Api;

async function measureInPage(): Promise<Figures> {
  const durations: number[] = [];
  for (let i = 0; i < 1000; i++) {
    const begun = performance.now();
    await api.study.readFile("/note.md");
    durations.push(performance.now() - begun);
  }
  const bytes = new Uint8Array(300 * 1024 * 1024).fill(7);

  const begun = performance.now();
  let longestPauseMs = 0;
  let lastTick = begun;
  const timer = setInterval(() => {
    longestPauseMs = Math.max(longestPauseMs, performance.now() - lastTick);
    lastTick = performance.now();
  });
  await api.study.writeAttachment({ studyPath: "/", relPath: "recording", bytes });
  clearInterval(timer);
  return {
    requestMs: durations.sort((a, b) => a - b)[500] as number,
    bytesMs: performance.now() - begun,
    longestPauseMs,
  };
}
