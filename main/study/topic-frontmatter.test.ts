/*
 * Feeds `mapTopicsFrontmatter` small texts and compares the result character by character, since
 * whatever isn't a mapped topic has to stay as written. The first two tables go through `rename`,
 * which wraps bare properties in fences and unwraps the result; the last two pass whole texts.
 * `null` stands for a text in which nothing was mapped.
 */
import { expect, test } from "vitest";
import { mapTopicsFrontmatter } from "./topic-frontmatter";

/** Renames "Grace" in the front matter of a note with these properties. */
function rename(properties: string, newName: string): string | null {
  // The body behind the second fence names the topic again, as text that is no property. Both ends
  // are cut off by their length.
  const start = "---\n";
  const end = '\n---\ntopics: Grace\n"Grace"';
  const text = mapTopicsFrontmatter(start + properties + end, (topic) =>
    topic.toLowerCase() === "grace" ? newName : null,
  );
  return text?.slice(start.length, -end.length) ?? null;
}

// A mapping is asked about whole values: `Grace, Hope` without brackets is one topic, and
// `["Grace, and peace"]` falls into two pieces at its comma, neither of which is the topic.
test.each([
  [
    "an inline list",
    "topics: [Hope,  grace ,Faith] # mine",
    "topics: [Hope,  Mercy ,Faith] # mine",
  ],
  ["both kinds of quotes", `topics: ["Grace", 'GRACE']`, `topics: ["Mercy", 'Mercy']`],
  ["a single value", "  topics :  Grace  ", "  topics :  Mercy  "],
  [
    "a block list",
    "topics:\n\n  - Hope\n- 'Grace' \n  -  Grace",
    "topics:\n\n  - Hope\n- 'Mercy' \n  -  Mercy",
  ],
  ["lines that end in CR LF", "topics:\r\n  - Grace\r", "topics:\r\n  - Mercy\r"],
  ["a whole value alone", "topics: Grace, Hope", null],
  ["no list under another key", "topics:\n  - Hope\ntags:\n  - Grace", null],
  ["no other key", "Topics: Grace\ntags: [Grace]\ntitle: Grace", null],
  ["no part of a text with a comma", 'topics: ["Grace, and peace"]', null],
])("renames a topic in %s", (_name, properties, renamed) => {
  expect(rename(properties, "Mercy")).toBe(renamed);
});

// In the last row the new name has a comma, which would part it in an inline list, so a block list
// is written. One leading blank plus two gives three, the empty third item is dropped, and each
// line gets the CR.
test.each([
  ["topics: Grace", "2024", 'topics: "2024"'],
  ["topics: 'Grace'", "2024", "topics: '2024'"],
  ["topics:\n  - Grace", "true", 'topics:\n  - "true"'],
  ["topics: [Grace]", "null", 'topics: ["null"]'],
  ["topics: 'Grace'", "Saints' days", `topics: "Saints' days"`],
  ["topics: [Grace]", "$& $1", "topics: [$& $1]"],
  ["topics: Grace", "Faith, hope", "topics: Faith, hope"],
  [
    ' topics: [Grace, "Love", ] # mine\r',
    "Faith, hope",
    ' topics:\r\n   - Faith, hope\r\n   - "Love"\r\n   # mine\r',
  ],
])("writes into %j the name %j so that it is read as one", (properties, newName, renamed) => {
  expect(rename(properties, newName)).toBe(renamed);
});

// The mapping answers every topic with a name, so `null` proves that it was never asked.
test.each([
  ["a list that goes on in the next line", "topics: [Faith,\n  Hope]"],
  ["a comment before the list", "topics: # all of them\n  - Hope"],
])("takes %s for no topic", (_name, properties) => {
  expect(mapTopicsFrontmatter(`---\n${properties}\n---\n`, () => "Grace")).toBe(null);
});

// The leading dashes rule out the first text alone; the other three begin with them, and it is
// `findFrontmatter` that finds no block.
test.each([
  ["an empty line above", "\n---\ntopics: Grace\n---\n"],
  ["no second fence", "---\ntopics: Grace\n"],
  ["a text between dividing lines", "---\nOne\ntopics: Grace\n---\n"],
  ["other text behind the first fence", "--- x\ntopics: Grace\n---\n"],
])("sees no front matter with %s", (_name, text) => {
  expect(mapTopicsFrontmatter(text, () => "Mercy")).toBe(null);
});
