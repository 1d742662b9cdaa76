/*
 * Follows notes and links from a launch or from the system to the main window, and checks what
 * arrives there and in which order. Studies are real folders below a temporary one, while the
 * window is a fake socket and the desktop a fake too. What a test expects depends on the recent
 * studies that it has written and on whether the window opens before or after the inputs come.
 */
import { EventEmitter } from "node:events";
import { mkdir, rm, symlink } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { endAfterwards } from "../../test/harness/endings";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { connectPage } from "../frame/windows";
import { createFakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { writeRecents } from "../recents/recent-studies";
import { openInputs, takeInputsFromSystem } from "./opened-inputs";

let folder: string;
beforeEach(async () => {
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: join(folder, "user data"), documents: folder, resources: folder });
});

async function makeStudy(path: string): Promise<string> {
  // The inner folder is what makes this a study; the notes that the tests name are never created.
  await mkdir(join(folder, path, ".quillmarsh"), { recursive: true });
  return join(folder, path);
}

/** What the main window gets, and takes at once. It closes with the test. */
function openWindow(): unknown[] {
  const received: unknown[] = [];
  const socket = Object.assign(new EventEmitter(), {
    send(frame: string) {
      const [{ id, payload }] = JSON.parse(frame);
      received.push(...payload);
      // Answers from within `send`, so the page counts as having taken each message before the
      // next one comes.
      socket.emit("message", JSON.stringify([{ kind: "delivered", id }]), false);
    },
  });
  connectPage(socket as unknown as WebSocket, "");
  endAfterwards(async () => void socket.emit("close"));
  return received;
}

test("a link reaches the studies that were opened before, and no other folder", async () => {
  const [first, second, gone] = await Promise.all(["a/Ruth", "b/Ruth", "c/Ruth"].map(makeStudy));
  await makeStudy("Unknown");
  // The index serves as the time of opening, so the third study is the latest, then the second,
  // then the first.
  await writeRecents(
    [first, second, gone].map((path, i) => ({ name: "Ruth", path, lastOpenedAt: i })),
  );
  // Still among the recents, but no longer on the disk. The name "rUTH" must therefore lead to the
  // second study, the latest that is left.
  await rm(gone as string, { recursive: true });
  const received = openWindow();
  // The first three name a known study: by its name in any case, by its path, and by its path with
  // a slash at the end. The other five must not open anything, even where the folder exists.
  const vaults = ["rUTH", first, `${first}/`, gone, join(folder, "Unknown"), "Unknown", "/", ".."];
  const links = vaults.map((vault) => `quillmarsh:search?vault=${encodeURIComponent(vault ?? "")}`);
  await openInputs({ args: links, workingFolder: folder });
  expect(received.map((link) => (link as { kind: string }).kind)).toEqual([
    ...Array(3).fill("search"),
    ...Array(5).fill("unknown-study"),
  ]);
  expect(received.slice(0, 3)).toMatchObject([
    { vault: second },
    { vault: first },
    { vault: first },
  ]);
});

test.runIf(process.platform !== "win32")(
  "a study keeps the path by which it is known",
  async () => {
    const study = await makeStudy("Ruth");
    await writeRecents([{ name: "Ruth", path: study, lastOpenedAt: 0 }]);
    await symlink(folder, join(folder, "link"));
    const received = openWindow();
    // Leads through the link to the same folder, yet the window must get the path from the
    // recents, or one study would go by two paths.
    await openInputs({ args: ["link/Ruth/Kin.md"], workingFolder: folder });
    expect(received).toEqual([[{ path: join(study, "Kin.md"), studyRoot: study }]]);
  },
);

test("what the system hands over waits for the window, with the study of each note", async () => {
  const study = await makeStudy("Ruth");
  const desktop = createFakeDesktop();
  setDesktop(desktop);
  desktop.openInput(join(study, "Chapters/One.md"));
  // One input comes before this call and one after it, as both have to reach the window.
  takeInputsFromSystem();
  desktop.openInput("quillmarsh:bible?ref=Ruth+1");
  await openInputs({ args: ["Alone.md"], workingFolder: folder });
  const received = openWindow();
  // Nothing here can be awaited for the inputs from the system, so the test looks until all three
  // have come.
  await vi.waitFor(() => expect(received).toHaveLength(3));
  // Notes arrive as a list and a link as a bare request. No recents were written, so the study is
  // known from the note's place alone; "Alone.md" lies in none and gets `null`.
  expect(received).toEqual([
    [{ path: join(study, "Chapters/One.md"), studyRoot: study }],
    { kind: "bible", ref: "Ruth 1" },
    [{ path: join(folder, "Alone.md"), studyRoot: null }],
  ]);
});
