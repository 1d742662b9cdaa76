/*
 * Shows by the order of logged events which steps `inTurn` holds back and which it lets overlap.
 * The steps sleep, log or fail and touch no file, so the paths are mere strings. In the first two
 * tests an earlier step sleeps longer than a later one, so a missing wait changes the order.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { inTurn, turnsSettled } from "./turns";

test.each([
  ["the same note", "/Study/a.md", "/Study/a.md", true],
  ["a folder, and a note far below it", "/Study", "/Study/Topics/Grace/a.md", true],
  ["a note, and a folder far above it", "/Study/Topics/Grace/a.md", "/Study/", true],
  ["one of several paths", ["/Study/a.md", "/Study/b.md"], ["/Study/c", "/Study/b.md"], true],
  ["one note in two spellings", "/Study/a.md", "/study/Topics/../A.md", true],
  ["notes side by side", "/Study/a.md", "/Study/b.md", false],
  ["folders whose names begin alike", "/Study/Acts", "/Study/Acts 2/a.md", false],
])("steps on %s", async (_name, first, second, wait) => {
  const events: string[] = [];
  const step = (name: string, paths: string | string[], duration: number) =>
    inTurn(paths, async () => {
      events.push(`${name} begins`);
      await sleep(duration);
      events.push(`${name} ends`);
    });
  // Both turns are registered before either step begins, as `inTurn` does that ahead of its first
  // await.
  await Promise.all([step("first", first, 20), step("second", second, 0)]);
  expect(events).toEqual(
    wait
      ? ["first begins", "first ends", "second begins", "second ends"]
      : ["first begins", "second begins", "second ends", "first ends"],
  );
});

test("keeps the order in which steps were asked for, however they overlap", async () => {
  const paths = ["/S/a/1.md", "/S/a", "/S/a/1.md", "/S/a/2.md", "/S", "/S/b/3.md", "/S/a/2.md"];
  const ended: number[] = [];
  await Promise.all(
    paths.map((path, i) =>
      inTurn(path, async () => {
        // From 21 ms down to 3 ms. Steps 2 and 3 both start when 1 ends, and 12 ms pass before 15;
        // after 4, step 6 overtakes 5 in the same way.
        await sleep((paths.length - i) * 3);
        ended.push(i);
      }),
    ),
  );
  // The notes 1 and 2 don't wait for each other, nor do 3 and 2.
  expect(ended).toEqual([0, 1, 3, 2, 4, 6, 5]);
});

test("goes on after a failed step, and tells when all have ended", async () => {
  const events: string[] = [];
  const failed = inTurn("/Study/a.md", () => Promise.reject(new Error("disk full")));
  void inTurn("/Study/a.md", async () => {
    events.push("next");
    // Lasts 10 ms longer than the step that asks for it, so `turnsSettled` would return too early
    // if it watched the turns of a.md alone.
    void inTurn("/Study/b.md", () => sleep(10)).then(() => events.push("asked for meanwhile"));
  });
  await expect(failed).rejects.toThrow("disk full");
  await turnsSettled();
  expect(events).toEqual(["next", "asked for meanwhile"]);
});
