import { mkdir, readdir, readFile, rename, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PackManifest } from "../../shared/library";
import { toSlashes } from "../../shared/paths";
import { type StandInPackServer, startPackServer } from "../../test/harness/pack-server";
import { BARLEY, offerLexicon, offerNotes, offerTranslation, RUTH } from "../../test/harness/packs";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { listAvailableTranslations } from "../bible/translations";
import { lookupChapter } from "../bible/verses";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { createFakeDesktop, type FakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { lookupStrong } from "../lexicon/lexicons";
import { writeRecents } from "../recents/recent-studies";
import { startTreeWatcher, stopTreeWatcher } from "../study/tree-watcher";
import { fetchCatalog } from "./catalog";
import { migrateFolders } from "./migration";
import { install, listInstalled, uninstall } from "./packs";

vi.mock("../frame/windows", { spy: true });
// What a pack may unpack to: 512 MB take a test too long.
vi.mock("node:buffer", async (load) => ({
  ...(await load<typeof import("node:buffer")>()),
  constants: { MAX_STRING_LENGTH: 4 * 1024 * 1024 },
}));

let folder: string;
let study: string;
/** Where links in the study lead: Node.js 26 follows them, and would never come to an end of one that leads up. */
let elsewhere: string;
let server: StandInPackServer;
let desktop: FakeDesktop;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
  study = join(folder, "Study");
  elsewhere = join(folder, "Elsewhere");
  for (const path of [study, elsewhere]) await mkdir(path);
  setAppFolders({ userData: join(folder, "data"), documents: folder, resources: folder });
  desktop = createFakeDesktop();
  setDesktop(desktop);
  server = await startPackServer();
  for (const [name, value] of Object.entries(server.env)) vi.stubEnv(name, value);
  vi.stubEnv("NODE_TLS_REJECT_UNAUTHORIZED", "0"); // this process has begun without the certificate
  vi.spyOn(process, "emitWarning").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
  vi.mocked(broadcast).mockClear();
  await startTreeWatcher(study);
});

afterEach(async () => {
  await stopTreeWatcher();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** What the windows have heard of installs. */
const heard = () =>
  vi
    .mocked(broadcast)
    .mock.calls.flatMap(([name, event]) =>
      name === "library:progress"
        ? [event as { phase: string; progress: number; message?: string }]
        : [],
    );
const inStudy = (path: string) => join(study, path);
const read = (path: string) => readFile(inStudy(path), "utf8");

/** All files below a folder with their texts. */
async function readAll(root: string): Promise<Record<string, string>> {
  const entries = await readdir(root, { recursive: true, withFileTypes: true }).catch(() => []);
  const files = entries
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
  return Object.fromEntries(
    await Promise.all(
      files
        .sort()
        .map(async (path) => [
          toSlashes(path.slice(root.length + 1)),
          await readFile(path, "utf8"),
        ]),
    ),
  );
}

test("a translation can be read and a lexicon asked as soon as they are installed", async () => {
  expect(lookupStrong("H430")).toBeNull();
  await install(offerTranslation(server));
  await install(offerLexicon(server));
  expect(listAvailableTranslations().map(({ id }) => id)).toEqual(["field"]);
  expect(lookupChapter("Ruth", 1, "field")[0]?.text).toBe("Now it came about");
  expect(lookupStrong("H430")?.gloss).toBe("God");

  await install(offerTranslation(server, "Once more"));
  expect(lookupChapter("Ruth", 1, "field")[0]?.text).toBe("Once more");
  expect(listInstalled().map(({ id }) => id)).toEqual(["bible.field", "lexicon.short"]);
  expect(listInstalled()[0]?.sizeBytes).toBe((await fetchCatalog()).packs[0]?.sizeBytes);

  await uninstall("bible.field");
  await uninstall("lexicon.short");
  await uninstall("constructor");
  expect(listInstalled()).toEqual([]);
  expect(lookupStrong("H430")).toBeNull();
  expect(Object.keys(await readAll(join(folder, "data")))).toEqual(["resources/registry.json"]);
});

test("notes lie in the study until their pack goes, and the person's own stay", async () => {
  await mkdir(inStudy("Library/Harvest"), { recursive: true });
  await writeFile(inStudy("Library/Harvest/Barley.md"), "My own");
  await writeFile(inStudy("Library/Mine.md"), "Mine");
  const before = await readAll(study);
  const pack = await install(offerNotes(server), study);
  expect(pack).toMatchObject({
    studyRoot: study,
    targetFolder: "Library/Harvest",
    extractedFiles: ["Library/Harvest/People/Ruth the Moabite.md"],
  });
  expect(await read("Library/Harvest/People/Ruth the Moabite.md")).toBe(RUTH);
  await uninstall(pack.id, study);
  expect(await readAll(study)).toEqual(before);
  expect(await readdir(inStudy("Library/Harvest"))).toEqual(["Barley.md"]);
  expect(desktop.trashed).toEqual([]);
});

test("what the person has written in a pack's note goes to the trash, or stays with the pack", async () => {
  const { id } = await install(offerNotes(server), study);
  await writeFile(inStudy("Library/Harvest/Barley.md"), `${BARLEY}My thoughts`);
  const { moveToTrash } = desktop;
  desktop.moveToTrash = () => Promise.reject(new Error("The trash is full"));
  await expect(uninstall(id, study)).rejects.toThrow("The trash is full");
  expect(await read("Library/Harvest/Barley.md")).toContain("My thoughts");
  expect(listInstalled()).toHaveLength(1);

  desktop.moveToTrash = moveToTrash;
  await uninstall(id, study);
  expect(desktop.trashed).toEqual([inStudy("Library/Harvest/Barley.md")]);
  expect(await readdir(study)).toEqual([]);
});

test("an install that was cut short is made good by the next, and can be removed", async () => {
  await mkdir(inStudy("Library/Harvest"), { recursive: true });
  await writeFile(inStudy("Library/Harvest/Barley.md"), BARLEY); // all that the first one came to
  const { id, extractedFiles } = await install(offerNotes(server), study);
  expect(extractedFiles).toHaveLength(2);
  await uninstall(id, study);
  expect(await readdir(study)).toEqual([]);
});

test("a second pack claims no note of the first", async () => {
  await install(offerNotes(server), study);
  await install(offerNotes(server, { "Barley.md": BARLEY }, { id: "notes.copy" }), study);
  await uninstall("notes.copy", study);
  expect(await read("Library/Harvest/Barley.md")).toBe(BARLEY);
});

test("each study has the notes of a pack for itself, with its own version and folder", async () => {
  const other = join(folder, "Other");
  await mkdir(other);
  await install(offerNotes(server), study);
  await startTreeWatcher(other);
  const newer = { version: "2.0", targetFolder: "Library/Seasons" };
  const { id, filePath } = await install(offerNotes(server, undefined, newer), other);
  expect(listInstalled()).toMatchObject([
    { id, studyRoot: study, version: "1.0" },
    { id, studyRoot: other, version: "2.0" },
  ]);
  await migrateFolders(study);
  expect(listInstalled().map(({ targetFolder }) => targetFolder)).toEqual([
    "Library/Seasons",
    "Library/Seasons",
  ]);

  await uninstall(id, study);
  expect(await readdir(study)).toEqual([]);
  expect(Object.keys(await readAll(other))).toHaveLength(2);
  await uninstall(id, other);
  expect(await readdir(other)).toEqual([]);
  expect(desktop.trashed).toEqual([]);
  await expect(readFile(filePath)).rejects.toThrow("ENOENT");
});

test("the windows hear how far an install is, and why it failed", async () => {
  const files = Object.fromEntries(Array.from({ length: 60 }, (_, i) => [`${i}.md`, `Note ${i}`]));
  const pack = offerNotes(server, files);
  const [first, second] = await Promise.all([install(pack, study), install(pack, study)]);
  expect(first).toBe(second);
  expect(heard().map(({ phase, progress }) => `${phase} ${progress.toFixed(3)}`)).toEqual([
    "download 0.000",
    "download 0.950",
    "verify 0.970",
    "install 0.990",
    "install 0.978",
    "install 0.987",
    "done 1.000",
  ]);
  expect(server.requests).toHaveLength(2);

  vi.mocked(broadcast).mockClear();
  await expect(install({ ...pack, id: "a/b" })).rejects.toThrow("Invalid pack manifest.");
  expect(heard()).toEqual([
    { packId: "pack", phase: "error", progress: 0, message: "Invalid pack manifest." },
  ]);
});

/** What a pack says of itself, its content, and how it comes; then what the install says to that. */
type HostilePack = [
  what: string,
  pack: object,
  content: unknown,
  serving: Parameters<StandInPackServer["offer"]>[2],
  message: RegExp,
];
const NOTES = { schema: "notes-v1", version: "1", files: { "A.md": "a" } };
const notes = (pack: object) => ({
  kind: "notes",
  schema: "notes-v1",
  targetFolder: "Library",
  ...pack,
});
const INVALID = /^Invalid pack manifest\.$/;
const NO_FOLDER = /has invalid or missing targetFolder$/;

test.each<HostilePack>([
  ["an id that leads elsewhere", { id: "../../registry" }, {}, {}, INVALID],
  ["a kind that leads elsewhere", { kind: "../../../Study" }, {}, {}, INVALID],
  ["a strange host", { url: "https://example.com/a.json" }, {}, {}, INVALID],
  ["an open line", { url: "http://packs.quillmarsh.example/a.json" }, {}, {}, INVALID],
  ["no digest", { sha256: "" }, {}, {}, INVALID],
  ["another digest", { sha256: "0".repeat(64) }, {}, {}, /^Downloaded pack failed verification\.$/],
  [
    "a way to an open line",
    {},
    {},
    { status: 302, headers: { location: "http://localhost:9/" } },
    /^Download failed\.$/,
  ],
  ["a pack that isn't there", {}, {}, { status: 404 }, /^Download failed\.$/],
  ["a connection that breaks", {}, "x", { breaksAt: 0 }, /^The download broke off\. Try again\.$/],
  [
    "a folder whose place a note has",
    notes({ targetFolder: "Mine.md" }),
    NOTES,
    {},
    /^“Mine\.md” is a file/,
  ],
  [
    "a folder below a note",
    notes({ targetFolder: "Mine.md/Notes" }),
    NOTES,
    {},
    /^“Mine\.md” is a file/,
  ],
  [
    "a folder that no disk can have",
    notes({ targetFolder: `Library/${"long".repeat(100)}` }),
    NOTES,
    {},
    /^This disk can't have a folder named “long/,
  ],
  ["a folder outside the study", notes({ targetFolder: "../data" }), NOTES, {}, NO_FOLDER],
  ["the program's own folder", notes({ targetFolder: ".quillmarsh" }), NOTES, {}, NO_FOLDER],
  [
    "a hidden folder further down",
    notes({ targetFolder: "Library/.git/hooks" }),
    NOTES,
    {},
    NO_FOLDER,
  ],
  ["no folder", notes({ targetFolder: null }), NOTES, {}, NO_FOLDER],
  [
    "a folder behind a link",
    notes({ targetFolder: "Way out/Notes" }),
    NOTES,
    {},
    /escapes the study root$/,
  ],
  [
    "notes of another form",
    notes({}),
    { ...NOTES, files: { "A.md": 1 } },
    {},
    /does not match notes-v1 schema$/,
  ],
  ["notes that are no JSON", notes({}), "no JSON", {}, /JSON/],
])("leaves nothing of a pack with %s", async (_what, pack, content, serving, message) => {
  await symlink(elsewhere, inStudy("Way out"), "junction");
  await writeFile(inStudy("Mine.md"), "Mine");
  await install(offerLexicon(server));
  const before = await readAll(folder);
  const manifest = server.offer({ id: "hostile", kind: "other", ...pack }, content, serving);
  await expect(install(manifest, study)).rejects.toThrow(message);
  expect(await readAll(folder)).toEqual(before);
  expect((await readdir(study)).sort()).toEqual(["Mine.md", "Way out"]);
  expect(heard().at(-1)).toMatchObject({ phase: "error" });
});

test("leaves nothing of a pack that unfolds without end", async () => {
  const megabyte = gzipSync(Buffer.alloc(1024 * 1024));
  const bytes = Buffer.concat(Array.from({ length: 5 }, () => megabyte));
  const pack = server.offer({ id: "bomb", kind: "other" }, "");
  server.packs.set(new URL(pack.url).pathname, { bytes });
  await expect(install(pack)).rejects.toThrow("Download failed.");
  expect(await readAll(join(folder, "data"))).toEqual({});
});

test("writes only those notes of a pack that have a place in its folder", async () => {
  const files = {
    "../Out.md": "no",
    "/Out.md": "no",
    ".quillmarsh/sync-config.json": "no",
    "a/.hidden.md": "no",
    "run.sh": "no",
    "Mine/Below a file.md": "no",
    [`${"long".repeat(100)}.md`]: "no",
    "Nul\0.md": "no",
    [`${"deep/".repeat(30)}Note.md`]: "no",
    "way out/Note.md": "no",
    "..\\Out.md": "no",
    __proto__: "no",
    "Deep\\down//./Note.MD": "yes",
    "Canvas.canvas": "\uFEFFyes",
  };
  await mkdir(inStudy("Library"));
  await writeFile(inStudy("Library/Mine"), "Mine");
  await symlink(elsewhere, inStudy("Library/way out"), "junction");
  const pack = offerNotes(server, files, { id: "__proto__", targetFolder: "Library" });
  const { id, extractedFiles } = await install(pack, study);
  expect(extractedFiles).toEqual(["Library/Deep/down/Note.MD", "Library/Canvas.canvas"]);
  expect(Object.keys(await readAll(study))).toEqual([
    "Library/Canvas.canvas",
    "Library/Deep/down/Note.MD",
    "Library/Mine",
  ]);
  await uninstall(id, study);
  expect(await readAll(study)).toEqual({ "Library/Mine": "Mine" });
  expect(desktop.trashed).toEqual([]);
});

test("leaves no folder of a pack whose notes this disk can't have", async () => {
  const pack = offerNotes(server, { [`People/${"long".repeat(100)}.md`]: "no" });
  expect(await install(pack, study)).toMatchObject({ extractedFiles: [] });
  expect(await readdir(study)).toEqual([]);
});

test.each([
  ["without a study", undefined, "Open a study before installing this pack."],
  ["for another study", "/", "Study root is unavailable."],
])("refuses notes %s", async (_what, root, message) => {
  await expect(install(offerNotes(server), root)).rejects.toThrow(message);
});

test.each<[string, (pack: PackManifest) => void, string]>([
  ["another digest", (pack) => (pack.sha256 = "0".repeat(64)), "does not match the catalog."],
  ["a name that it hasn't", (pack) => (pack.id = "unknown"), "is not in the catalog."],
])("refuses a manifest with %s", async (_what, change, message) => {
  const pack = { ...offerLexicon(server) };
  change(pack);
  await expect(install(pack)).rejects.toThrow(message);
  expect(server.requests).toEqual(["/catalog.json"]);
});

test("says what is wrong with the catalog, and how to reach it", async () => {
  const { port } = new URL(server.env.QUILLMARSH_LIBRARY_CATALOG_URL ?? "");
  const expectFailure = (message: string) => expect(fetchCatalog()).rejects.toThrow(message);
  server.catalogAnswer = { status: 503, body: "" };
  await expectFailure(`Failed to fetch catalog (503): https://localhost:${port}/catalog.json`);
  const packed = { status: 200, headers: { "content-encoding": "gzip" } };
  const empty = '{"version": 1, "generated": "", "packs": []}';
  server.catalogAnswer = { ...packed, body: gzipSync(empty) };
  expect((await fetchCatalog()).packs).toEqual([]);
  server.catalogAnswer = { status: 200, body: empty.replace("[]", '[{"id": "a"}]') };
  await expectFailure("Catalog JSON did not match expected schema");
  vi.stubEnv("QUILLMARSH_LIBRARY_CATALOG_URL", "https://127.0.0.1:1/");
  await expectFailure("Network error reaching 127.0.0.1:1. Try again in a moment.");
  vi.stubEnv("QUILLMARSH_LIBRARY_CATALOG_URL", "https://packs.invalid/");
  await expectFailure("Couldn't resolve packs.invalid. Check your connection.");
  vi.stubEnv("QUILLMARSH_LIBRARY_CATALOG_URL", "");
  await expectFailure("There is no pack server yet.");
});

test("moves the folder of a pack to where the catalog wants it, with all that is in it", async () => {
  await install(offerLexicon(server));
  server.requests.length = 0;
  expect(await migrateFolders(study)).toEqual({ renamed: [] });
  expect(server.requests).toEqual([]); // without a notes pack nobody is asked

  await install(offerNotes(server), study);
  await writeFile(inStudy("Library/Harvest/Mine.md"), "Mine");
  offerNotes(server, {}, { targetFolder: "Library/Seasons/Harvest" });
  const move = { from: "Library/Harvest", to: "Library/Seasons/Harvest" };
  expect(await migrateFolders(study)).toEqual({ renamed: [{ packId: "notes.harvest", ...move }] });
  expect(await read("Library/Seasons/Harvest/Mine.md")).toBe("Mine");
  expect(broadcast).toHaveBeenCalledWith("study:file-moved", inStudy(move.from), inStudy(move.to));
  expect(listInstalled()[1]?.extractedFiles?.[0]).toBe(`${move.to}/Barley.md`);

  await uninstall("notes.harvest", study);
  expect(Object.keys(await readAll(study))).toEqual(["Library/Seasons/Harvest/Mine.md"]);
  expect(desktop.trashed).toEqual([]);
});

test("the packs of a study go on with it when its folder is renamed", async () => {
  const { id } = await install(offerNotes(server), study);
  await writeRecents([{ name: "Study", path: study, lastOpenedAt: Date.now() + 1000 }]);
  const renamed = join(folder, "Renamed");
  await rename(study, renamed);
  await migrateFolders(renamed);
  expect(listInstalled()[0]?.studyRoot).toBe(renamed);
  await uninstall(id, renamed);
  expect(await readdir(renamed)).toEqual([]);
});

test.each([
  ["that the person already has", "Library/Harvest", "Library/Mine"],
  ["that is hidden", "Library/Harvest", ".quillmarsh/Harvest"],
  ["inside its own", "Library/Harvest", "Library/Harvest/Old/Notes"],
  ["when it went to the topics", "Topics", "Library/Harvest"],
])("moves no pack to a folder %s", async (_what, targetFolder, to) => {
  await mkdir(inStudy("Library/Mine"), { recursive: true });
  await install(offerNotes(server, undefined, { targetFolder }), study);
  const before = await readAll(folder);
  offerNotes(server, undefined, { targetFolder: to });
  expect(await migrateFolders(study)).toEqual({ renamed: [] });
  expect(await readAll(folder)).toEqual(before);
  expect(await readdir(inStudy(targetFolder))).toEqual(["Barley.md", "People"]);
});
