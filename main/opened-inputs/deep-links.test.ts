/*
 * Pairs links with the request that `parseQuillmarshUri` reads from them, or with `null` where the
 * scheme, the action or a needed value doesn't fit.
 */
import { expect, test } from "vitest";
import { parseQuillmarshUri } from "./deep-links";

// With "//" the action is the host, without it or with "///" the path. Control characters go
// before the check for an empty name: "K%00i%0An" gives "Kin", while "%00" leaves nothing and so
// gives `null`. A search may lack its `q`, but not its `vault`.
test.each([
  [
    "quillmarsh://open?vault=Ruth&file=Kin%20%26%20field",
    { kind: "open", vault: "Ruth", file: "Kin & field" },
  ],
  ["QuillMarsh:OPEN?vault=Ruth&file=Kin", { kind: "open", vault: "Ruth", file: "Kin" }],
  ["obsidian://open?vault=Ruth&file=Kin", { kind: "open", vault: "Ruth", file: "Kin" }],
  ["quillmarsh:new?vault=a+b&name=%D7%A8%D7%95%D7%AA", { kind: "new", vault: "a b", name: "רות" }],
  ["quillmarsh:new?vault=Ruth&name=K%00i%0An", { kind: "new", vault: "Ruth", name: "Kin" }],
  ["quillmarsh:new?vault=Ruth&name=%00", null],
  ["quillmarsh://search?vault=Ruth&q=grace", { kind: "search", vault: "Ruth", q: "grace" }],
  ["quillmarsh://search?vault=Ruth", { kind: "search", vault: "Ruth", q: "" }],
  ["quillmarsh:///bible?ref=John+3:16", { kind: "bible", ref: "John 3:16" }],
  ["quillmarsh://open?vault=Ruth", null],
  ["quillmarsh://new?name=Kin", null],
  ["quillmarsh://search?q=grace", null],
  ["quillmarsh://bible?ref=", null],
  ["quillmarsh://delete?vault=Ruth&file=Kin", null],
  ["obsidian://new?vault=Ruth&name=Kin", null],
  ["obsidian://bible?ref=John+3:16", null],
  ["https://open?vault=Ruth&file=Kin", null],
  ["quillmarsh://[", null],
  ["quillmarsh:", null],
  ["", null],
])("%s", (link, request) => {
  expect(parseQuillmarshUri(link)).toEqual(request);
});
