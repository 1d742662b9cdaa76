/*
 * Asks the running program's window for files of a study by their attachment addresses, and checks
 * what is served and what is refused. One started program and one copied study serve the whole
 * file, so what a test writes into the study, or leaves on the page, is still there for the next.
 * The setup has to allow the study as an attachment root and read the key before an address is of
 * use, since addressOf builds on both.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { attachmentUrl, pageAddressOf } from "../../shared/attachment-url";
import { KEY_ITEM } from "../../shared/wire";
import { copyFixtureStudy } from "../harness/fixture-study";
import { writeLongVideo } from "../harness/long-video";
import { startProgram } from "../harness/program";

let study: string;
let page: Page;
let key: string;

beforeAll(async () => {
  study = await copyFixtureStudy();
  ({ page } = await startProgram());
  await page.evaluate((study) => window.api.study.allowAttachmentRoot(study), study);
  key = await page.evaluate((item) => sessionStorage.getItem(item) ?? "", KEY_ITEM);
});

/**
 * Reads study and key when it is called, so it works only once beforeAll has run. Because join
 * resolves dots, "../other.png" is already a path beside the study before it becomes an address.
 */
const addressOf = (relPath: string) => pageAddressOf(attachmentUrl(join(study, relPath)), key);

test("shows a picture, whatever its name", async () => {
  const width = await page.evaluate(async (address) => {
    const picture = new Image();
    picture.src = address;
    // Rejects when the picture can't be loaded, so a refused request fails the test here.
    await picture.decode();
    return picture.naturalWidth;
  }, addressOf("attachments/Psalm 119, א to ת.png"));
  expect(width).toBeGreaterThan(0);
});

test("jumps to the middle of a long video", async () => {
  const picture = await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    canvas.getContext("2d", { alpha: false })?.fillRect(0, 0, 64, 64);
    return canvas.toDataURL("image/webp", 0.5);
  });
  // A data URL has its base64 after the one comma, behind the type.
  const [, base64 = ""] = picture.split(",");
  await writeLongVideo(join(study, "long.webm"), Buffer.from(base64, "base64"));

  const starts: number[] = [];
  // Listens before the video exists, so that its first request counts too. A content-range of
  // "bytes 60000000-…" gives 60000000, and an answer without that header gives 0.
  page.on("response", (response) => {
    starts.push(Number(/^bytes (\d+)-/.exec(response.headers()["content-range"] ?? "")?.[1] ?? 0));
  });
  const time = await page.evaluate(async (address) => {
    const video = document.createElement("video");
    video.src = address;
    document.body.append(video);
    // The listeners are added in the same turn as the step that causes the event, so it can't pass
    // unnoticed.
    const wait = (event: string) =>
      new Promise((resolve, reject) => {
        video.addEventListener(event, resolve, { once: true });
        video.addEventListener("error", () => reject(new Error(video.error?.message)));
      });
    await wait("loadeddata");
    video.currentTime = video.duration / 2;
    await wait("seeked");
    return video.currentTime;
  }, addressOf("long.webm"));
  expect(time).toBe(300);
  expect(starts.some((start) => start > 50_000_000)).toBe(true); // of 120 MB
});

test("a framed page from the study reaches nothing of the program", async () => {
  // Whatever the type turns out to be, running this with access to the parent would change the
  // window's title. It is tried inline and as a file, since a policy can treat the two
  // differently.
  const script = "parent.document.title = typeof parent.api";
  await writeFile(join(study, "page.js"), script);
  await writeFile(
    join(study, "page.html"),
    `<p>An old page</p><script>${script}</script><script src="page.js"></script>`,
  );
  await page.evaluate(async (address) => {
    const frame = document.createElement("iframe");
    frame.src = address;
    frame.title = "old";
    document.body.append(frame);
    await new Promise((resolve) => frame.addEventListener("load", resolve));
  }, addressOf("page.html"));
  // A frame fires its load event for a refused page too, so the text has to show that the page was
  // really there.
  await page.frameLocator("[title=old]").getByText("An old page").waitFor();
  const policy = await page.evaluate(async (address) => {
    return (await fetch(address)).headers.get("content-security-policy");
  }, addressOf("page.html"));
  expect(policy).toContain("frame-ancestors 'self'"); // as a page elsewhere must not frame it
  expect(await page.title()).toBe("Quillmarsh");
});

test("serves nothing else of the machine", async () => {
  const ask = (address: string) =>
    page.evaluate(async (address) => {
      const response = await fetch(address);
      return [response.status, await response.text()];
    }, address);
  expect(await ask(addressOf("none.png"))).toEqual([404, "not found"]);
  expect(await ask(addressOf("../other.png"))).toEqual([403, "not allowed"]);
  // Here the dots reach the server: "Sermons%2f..%2f..%2fother.png" climbs out of the study only
  // once its slashes are decoded.
  expect(await ask(`${addressOf("Sermons")}%2f..%2f..%2fother.png`)).toEqual([403, "not allowed"]);
  expect(await ask(pageAddressOf("qmasset://elsewhere/a.png", key))).toEqual([400, "invalid url"]);
});
