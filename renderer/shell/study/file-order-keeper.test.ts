import { beforeEach, expect, test, vi } from "vitest";
import type { FileOrder } from "../../../shared/study";
import { FileOrderKeeper } from "./file-order-keeper";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/** A study whose file has an order for the topics; each reading takes what `read` makes of it. */
function openStudy(read: () => Promise<FileOrder | null> = async () => ({ Topics: ["B", "A"] })) {
  const written: [string, FileOrder][] = [];
  const keeper = new FileOrderKeeper({
    readFileOrder: read,
    writeFileOrder: async (studyRoot, order) => void written.push([studyRoot, order]),
  });
  keeper.setStudy("/s");
  return { keeper, written, pass: (ms: number) => vi.advanceTimersByTimeAsync(ms) };
}

test("writes once, when the dragging has ended, and nothing that was taken back", async () => {
  const { keeper, written, pass } = openStudy();
  await pass(0);
  keeper.reorder("/s", ["b.md", "a.md"]);
  await pass(300);
  keeper.reorder("/s", ["a.md", "b.md"]);
  await pass(300);
  expect(written).toEqual([]);
  await pass(100);
  expect(written).toEqual([["/s", { Topics: ["B", "A"], "": ["a.md", "b.md"] }]]);

  keeper.reorder("/s/Topics", ["A", "B"]);
  keeper.reorder("/s/Topics", ["B", "A"]);
  await pass(1000);
  expect(written).toHaveLength(1);
});

test("a row dragged before the file is read changes what the file says", async () => {
  let answer = (_order: FileOrder) => {};
  const { keeper, written, pass } = openStudy(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  keeper.reorder("/s", ["b.md", "a.md"]);
  keeper.handleRename("/s/Topics/A", "/s/Topics/C");
  expect(keeper.getState()).toEqual({ "": ["b.md", "a.md"] });
  await pass(1000);
  expect(written).toEqual([]);
  answer({ Topics: ["B", "A"] });
  await pass(0);
  const order = { Topics: ["B", "C"], "": ["b.md", "a.md"] };
  expect(keeper.getState()).toEqual(order);
  expect(written).toEqual([["/s", order]]);
});

test("after a failed reading it reads again before it writes", async () => {
  const read = vi.fn(async (): Promise<FileOrder> => ({ Topics: ["B", "A"] }));
  read.mockRejectedValueOnce(new Error("EIO")).mockRejectedValueOnce(new Error("EIO"));
  const { keeper, written, pass } = openStudy(read);
  await pass(0);
  keeper.reorder("/s", ["b.md", "a.md"]);
  await pass(400);
  expect(written).toEqual([]);
  keeper.handleDelete("/s/Topics/A");
  await pass(400);
  expect(written).toEqual([["/s", { Topics: ["B"], "": ["b.md", "a.md"] }]]);
});

test.each([
  ["closes", (keeper: FileOrderKeeper) => keeper.setStudy(null)],
  ["gives way to another", (keeper: FileOrderKeeper) => keeper.setStudy("/t")],
  ["goes with the window", (keeper: FileOrderKeeper) => keeper.sayLastWords()],
])("a study that %s has its last change written at once", async (_name, end) => {
  const { keeper, written, pass } = openStudy();
  await pass(0);
  keeper.reorder("/s", ["b.md"]);
  end(keeper);
  expect(written).toEqual([["/s", { Topics: ["B", "A"], "": ["b.md"] }]]);
  await pass(1000);
  expect(written).toHaveLength(1);
});
