import { parseSlides } from "../../renderer/slides/slides";
import { mountComponent } from "../../test/harness/component";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "a mind map of 2,000 headings and items prepared, beside drawing it",
    limit: 0.5,
    unit: "×",
    measure: measureMap,
  },
  {
    what: "a note of 300 KB as slides",
    limit: 50,
    unit: "ms",
    measure: async () => measureSlides(makeNote(300_000 / SECTION.length)),
  },
];

const SECTION = [
  "## The shepherd comes himself",
  "- He seeks what was *lost*",
  "- and brings it [[Ezekiel 34:16|home again]]",
  "  - by name",
  "> I will feed my flock, and I will cause them to lie down, saith the Lord GOD.",
  "— [[Ezekiel 34:15]] (KJV)\n",
  "Ezekiel leaves open who that will be, and so do those who come after him. ".repeat(4),
].join("\n");

function makeNote(sectionCount: number): string {
  return `# One shepherd\n\n${`${SECTION}\n\n`.repeat(sectionCount)}`;
}

/** Each time the fastest of some, as other programs may keep the machine busy. */
async function measureMap(): Promise<number> {
  const runs: { preparing: number; drawing: number }[] = [];
  let onDrawn = () => {};
  const propsFor = (run: number) => ({
    note: `${makeNote(500)}${run}`,
    onDrawn(times: { preparing: number; drawing: number }) {
      runs.push(times);
      onDrawn();
    },
  });
  const drawn = () =>
    new Promise<void>((resolve) => {
      onDrawn = resolve;
    });
  let next = drawn();
  const { setProps } = await mountComponent(() => import("./MapTimes"), "MapTimes", {
    props: propsFor(0),
  });
  await next;
  for (let run = 1; run < 8; run++) {
    next = drawn();
    await setProps(propsFor(run));
    await next;
  }
  const least = (part: "preparing" | "drawing") => Math.min(...runs.map((run) => run[part]));
  return least("preparing") / least("drawing");
}

function measureSlides(note: string): number {
  const durations = Array.from({ length: 15 }, () => {
    const begun = performance.now();
    parseSlides(note, "One shepherd");
    return performance.now() - begun;
  });
  return Math.min(...durations);
}
