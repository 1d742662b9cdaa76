/*
 * Writes lexicon packs and a registry into a fresh folder for each test, then asks the lookups
 * what they make of them. Loaded packs are cached across calls, so the cache is dropped before
 * each test, and a pack that is added after the first question shows only once it is dropped
 * again. Console errors are caught in `log`, which lets the tests tell logged failures from silent
 * ones.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import {
  invalidateLexiconCache,
  listAvailableLexicons,
  lookupStrong,
  lookupStrongMany,
} from "./lexicons";

const log = vi.spyOn(console, "error").mockImplementation(() => {});
let folder = "";

beforeEach(async () => {
  log.mockClear();
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  invalidateLexiconCache();
  await mkdir(join(folder, "resources/lexicon"), { recursive: true });
});

test("the lexicon installed first answers", async () => {
  await install("Second", { H0430: "second", H0001: "father" });
  await install("first", { H0430: "first", H7: "seven" });
  await writeRegistry(["lexicon.FIRST", "lexicon.second"]);
  expect(lookupStrong("h430")?.word).toBe("first");
  // H1 is padded to H0001. The first lexicon lacks it, so the second one is asked.
  expect(lookupStrong("H1")?.word).toBe("father");
  expect(lookupStrong("H7")?.word).toBe("seven"); // as given, for lexicons with numbers of their own
  // Unlike "H7", this isn't a key as it stands, and its padded form H0007 is in neither lexicon.
  expect(lookupStrong("h7")).toBeNull();
  // Spellings of one number share the padded key in the answer. H7 is left out, because only
  // padded keys count here.
  expect(lookupStrongMany(["h430", "H0430", "H00430", 5, "", null, "H7", "H0001"])).toEqual({
    H0430: { word: "first" },
    H0001: { word: "father" },
  });
  expect(listAvailableLexicons()).toEqual([
    { id: "first", name: "first", source: "installed", ready: true, entryCount: 2 },
    { id: "second", name: "Second", source: "installed", ready: true, entryCount: 2 },
  ]);
});

// "toString" and "__proto__" must not reach what every object inherits, and H9999 has an entry
// that is null.
test.each([undefined, null, "", 430, {}, [], ["H0430"], "toString", "__proto__", "H9999"])(
  "%j finds nothing",
  async (id) => {
    await install("first", { H0430: "first", H9999: null });
    await writeRegistry(["lexicon.first"]);
    expect(lookupStrong(id)).toBeNull();
    expect(lookupStrongMany(id)).toEqual(
      Array.isArray(id) && id.length > 0 ? { H0430: { word: "first" } } : {},
    );
    // Wrapped once more, even ["H0430"] is no text but a list inside a list, and finds nothing.
    expect(lookupStrongMany([id])).toEqual({});
  },
);

test("a damaged lexicon stays away until the packs have changed, and hides no other", async () => {
  await writeRegistry(["lexicon.gone", "lexicon.damaged", "lexicon.other", "lexicon.good"]);
  await writeFile(join(folder, "resources/lexicon/lexicon.damaged.json"), '{"schema": "lex');
  await install("other", { H0430: "other" }, "lexicon-v2");
  await install("good", { H0430: "good" });
  expect(listAvailableLexicons().map(({ id }) => id)).toEqual(["good"]);
  // Only the cut-off JSON is logged. The absent file and the other schema are passed over
  // silently.
  expect(log.mock.calls.map(([message]) => message)).toEqual([
    "[lexicon] failed to load lexicon at",
  ]);

  await install("gone", { H0430: "back" });
  // The lexicon was absent when the packs were loaded, and that result holds until the cache is
  // dropped. Then it answers first, as its place in the registry says.
  expect(lookupStrong("H0430")?.word).toBe("good");
  invalidateLexiconCache();
  expect(lookupStrong("H0430")?.word).toBe("back");
});

test("no lexicon counts as installed while the registry is broken", async () => {
  await install("good", { H0430: "good" });
  expect(lookupStrong("H0430")).toBeNull();
  expect(log).not.toHaveBeenCalled();

  // One id that isn't a text spoils the whole registry, the good lexicon beside it included.
  await writeRegistry(["lexicon.good", 5]);
  expect(lookupStrong("H0430")).toBeNull();
  expect(log.mock.lastCall?.[0]).toBe("[lexicon] failed to read registry");
  await writeRegistry(["lexicon.good"], 2);
  expect(lookupStrong("H0430")).toBeNull();
  // No call to drop the cache is needed here: a refused registry isn't remembered.
  await writeRegistry(["lexicon.good"]);
  expect(lookupStrong("H0430")?.word).toBe("good");
});

test("an entry hands on nothing but texts, and none without its word", async () => {
  // The gloss and def of H0001 are dropped for not being texts, while H0002 goes entirely, as its
  // word is a number. The word of H0003 has 350,000 characters and is cut to 5000.
  await install("first", {
    H0001: { word: "father", gloss: {}, def: 7, lang: "hbo" },
    H0002: { word: 2 },
    H0003: { word: "endless".repeat(50_000) },
  });
  await writeRegistry(["lexicon.first"]);
  expect(lookupStrongMany(["H1", "H2"])).toEqual({ H0001: { word: "father", lang: "hbo" } });
  expect(lookupStrong("H3")?.word).toHaveLength(5000);
});

/** An entry may be named by its word alone. */
async function install(
  name: string,
  words: Record<string, unknown>,
  schema = "lexicon-v1",
): Promise<void> {
  // Anything but a text is written as given, so that tests can plant null or malformed entries.
  const entries = Object.fromEntries(
    Object.entries(words).map(([id, word]) => [id, typeof word === "string" ? { word } : word]),
  );
  const file = join(folder, `resources/lexicon/lexicon.${name.toLowerCase()}.json`);
  await writeFile(file, JSON.stringify({ schema, name, entries }));
}

async function writeRegistry(ids: unknown[], version = 1): Promise<void> {
  // The key is made a text, but `id` keeps its type, so 5 reaches the reader as a number.
  const packs = Object.fromEntries(ids.map((id) => [`${id}`, { id, kind: "lexicon" }]));
  await writeFile(join(folder, "resources/registry.json"), JSON.stringify({ version, packs }));
}
