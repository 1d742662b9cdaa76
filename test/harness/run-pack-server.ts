// A server of packs to try the library with: node scripts/run.mjs test/harness/run-pack-server.ts
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { PROJECT } from "../../scripts/project.mjs";
import { startPackServer } from "./pack-server";
import { offerLexicon, offerNotes, offerOriginals } from "./packs";

const server = await startPackServer();

const kjv = JSON.parse(await readFile(join(PROJECT, "resources/bible/kjv.json"), "utf8"));
/**
 * As a reviver it changes values and leaves property names alone: "In the beginning" becomes "IN
 * THE BEGINNING", still under `text`.
 */
const inCapitals = (_key: string, value: unknown) =>
  typeof value === "string" ? value.toUpperCase() : value;
/**
 * The names of the books stay outside the inner parse and so keep their case. Of each verse only
 * `text` is carried over.
 */
const books = Object.fromEntries(
  Object.entries<{ text: string }[][]>(kjv.books).map(([name, chapters]) => [
    name,
    JSON.parse(
      JSON.stringify(chapters.map((verses) => verses.map(({ text }) => ({ text })))),
      inCapitals,
    ),
  ]),
);
server.offer(
  {
    id: "bible.loud",
    kind: "bible",
    name: "King James Version in capitals",
    abbrev: "LOUD",
    license: "Public domain",
    description: "For reading from a distance.",
  },
  { schema: "bible-v2", translation: "LOUD", books },
  { delayMs: 20 },
);
offerLexicon(server);
offerOriginals(server);
offerNotes(server);
/**
 * Counts from 1, so the notes run from "Genesis 1.md" to "Genesis 50.md", and the first holds the
 * reference "Genesis 1:1".
 */
const chapters = Array.from({ length: 50 }, (_, i) => `Genesis ${i + 1}`);
offerNotes(
  server,
  Object.fromEntries(
    chapters.map((chapter) => [`${chapter}.md`, `# On ${chapter}\n\n${chapter}:1\n`]),
  ),
  {
    id: "commentary.genesis",
    kind: "commentary",
    name: "A commentary on Genesis",
    targetFolder: "Library/Genesis",
  },
);
const broken = server.offer(
  { id: "other.broken", kind: "other", name: "A pack that breaks off" },
  {},
);
// Set after the offer, under the path of the pack's own URL, with the break halfway through its
// bytes.
server.packs.set(new URL(broken.url).pathname, { bytes: Buffer.alloc(100_000), breaksAt: 50_000 });

/**
 * Written as NAME=value before the command, the settings hold for that one start in a POSIX shell.
 */
const settings = Object.entries(server.env).map(([name, value]) => `${name}=${value}`);
console.log(`Start the program with its packs:\n\n${settings.join(" ")} npm start`);
