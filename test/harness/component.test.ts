import { expect, test } from "vitest";
import { type AppSettings, defaultSettings } from "../../shared/settings";
import { mountComponent } from "./component";

test("mounts a component", async () => {
  let clicks = 0;
  const { page } = await mountComponent(
    () => import("../../renderer/shell/welcome/ThemeButton"),
    "ThemeButton",
    { props: { onClick: () => clicks++ } },
  );
  await page.getByRole("button", { name: "Switch to light theme" }).click();
  await expect.poll(() => clicks).toBe(1);
});

test("plays the back end", async () => {
  const written: AppSettings[] = [];
  const { page } = await mountComponent(() => import("../../renderer/shell/App"), "App", {
    api: {
      settings: {
        read: async () => ({ ...defaultSettings(), theme: "light" }),
        write: async (settings) => void written.push(settings),
      },
    },
  });
  await page.getByRole("button", { name: "Switch to dark theme" }).click();
  await expect.poll(() => written.map(({ theme }) => theme)).toEqual(["dark"]);
});

test("carries bytes, events and failures like the program", async () => {
  const { page, broadcast } = await mountComponent(
    () => import("../../renderer/shell/welcome/ThemeButton"),
    "ThemeButton",
    {
      props: { onClick() {} },
      api: {
        study: { writeAttachment: async ({ bytes }) => ({ relPath: `${bytes.length} bytes` }) },
      },
    },
  );
  const outcome = await page.evaluate(async () => {
    const request = { studyPath: "/s", relPath: "a", bytes: new Uint8Array([1, 2, 3]) };
    return [
      (await window.api.study.writeAttachment(request)).relPath,
      await window.api.study.listFiles("/s").catch((error) => error.message),
    ];
  });
  expect(outcome).toEqual(["3 bytes", 'The test has no answer to "study:list-files"']);

  const heard = page.evaluate(
    () => new Promise((resolve) => window.api.study.onTreeChanged(resolve)),
  );
  await expect
    .poll(async () => {
      await broadcast("study:tree-changed", "/s");
      return Promise.race([heard, null]);
    })
    .toBe("/s");
});
