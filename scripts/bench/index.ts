// How fast the program is, beside how fast it should be: npm run bench, or npm run bench -- word
import { endEverything } from "../../test/harness/endings";
import { provideBuild } from "../builds.mjs";
import type { BenchRow } from "./row";

const files = import.meta.glob<{ rows?: BenchRow[] }>(["./*.ts", "!./index.ts", "!./*.test.ts"]);
const words = process.argv.slice(2).map((word) => word.toLowerCase());

const all: BenchRow[][] = [];
for (const load of Object.values(files)) all.push((await load()).rows ?? []);
const names = all.flat().map(({ what }) => what);
const nameWidth = Math.max(...names.map(({ length }) => length));
const isWanted = ({ what }: BenchRow) => words.every((word) => what.toLowerCase().includes(word));

if (all.flat().some(isWanted)) {
  await provideBuild();
  printLine("", "measured", "limit", "ratio");
} else {
  console.error(["There is no such figure, only:", ...names].join("\n  "));
  process.exitCode = 1;
}
for (const rows of all) {
  for (const row of rows.filter(isWanted)) await print(row);
  // Programs left running would slow down what the next file measures.
  await endEverything();
}

async function print({ what, limit, unit, measure }: BenchRow): Promise<void> {
  try {
    const measured = await measure();
    const ratio = (measured / limit).toFixed(2);
    printLine(what, `${format(measured)} ${unit}`, `${format(limit)} ${unit}`, ratio);
  } catch (error) {
    console.error(`${what}: could not be measured`, error);
    process.exitCode = 1;
  }
}

function printLine(what: string, ...figures: string[]): void {
  console.log(what.padEnd(nameWidth), ...figures.map((figure) => figure.padStart(9)));
}

/** Three digits that count. */
function format(figure: number): string {
  return figure >= 100 ? figure.toFixed(0) : String(Number(figure.toPrecision(3)));
}
