import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type StandInHub, startModelHub } from "../../test/harness/model-hub";
import { listHuggingFaceGgufFiles, parseQuantLabel, searchHuggingFace } from "./hub-models";

let hub: StandInHub;
beforeEach(async () => {
  hub = await startModelHub();
  vi.stubEnv("HF_ENDPOINT", hub.address);
});
afterEach(() => vi.unstubAllEnvs());

test("finds repositories, and leaves out what the hub tells wrongly", async () => {
  const tags = ["gguf", "en", "chat", "code", "small", "sixth"];
  const whole = { id: "ruth/gleaner", author: "Ruth", downloads: 1200, likes: 3, tags };
  // With a number as its author the name comes from the id, `boaz`; the text in `downloads` and
  // the `tags` that are no list are left out.
  const odd = { id: "boaz/barley", author: 7, downloads: "many", tags: "gguf" };
  hub.answer = { status: 200, body: JSON.stringify([whole, odd, { id: "" }, null, "x"]) };
  expect(await searchHuggingFace("  barley & wheat ")).toEqual([
    { ...whole, tags: tags.slice(0, 5) },
    { id: "boaz/barley", author: "boaz" },
  ]);
  expect(hub.requests).toEqual([
    "/api/models?search=barley+%26+wheat&filter=gguf&limit=20&full=false&sort=downloads&direction=-1",
  ]);
});

test("lists a repository's model files, smallest first, with addresses that lead there", async () => {
  const files = {
    "a/Big-Q8_0.GGUF": 5,
    "small.gguf": 3,
    "read me.md": 1,
    "b.gguf": 4,
    "c.gguf": 0,
  };
  hub.repositories = [{ id: "ruth/gleaner", files }];
  // Drops the note by its ending and `c.gguf` by its size of 0; the rest goes by size: 3, 4, 5.
  const found = await listHuggingFaceGgufFiles(" /ruth/gleaner/ ");
  expect(found.map(({ filename }) => filename)).toEqual(["small.gguf", "b.gguf", "Big-Q8_0.GGUF"]);
  expect(found[2]).toEqual({
    filename: "Big-Q8_0.GGUF",
    url: "https://huggingface.co/ruth/gleaner/resolve/main/a%2FBig-Q8_0.GGUF",
    sizeBytes: 5,
    quantLabel: "Q8_0",
  });
  // Unescaped, `?` would begin a query and `#` would cut off the rest of the path.
  await listHuggingFaceGgufFiles("ruth/?x#y");
  expect(hub.requests.at(-1)).toBe("/api/models/ruth/%3Fx%23y/tree/main?recursive=true");
});

test("asks nobody when there is nothing to ask", async () => {
  expect(await searchHuggingFace("  ")).toEqual([]);
  // Without its last slash this is `gleaner`, which names no owner.
  expect(await listHuggingFaceGgufFiles("gleaner/")).toEqual([]);
  expect(hub.requests).toEqual([]);
});

test("a refusal finds nothing, an answer that can't be read fails", async () => {
  hub.answer = { status: 500, body: "busy" };
  expect(await searchHuggingFace("ruth")).toEqual([]);
  // This is sound JSON but no list, so it counts as nothing found; the page below can't be parsed
  // and rejects.
  hub.answer = { status: 200, body: "{}" };
  expect(await listHuggingFaceGgufFiles("ruth/gleaner")).toEqual([]);
  hub.answer = { status: 200, body: "<html>" };
  await expect(searchHuggingFace("ruth")).rejects.toThrow("JSON");
});

test.each([
  ["Llama-3.2-3B-Instruct-Q4_K_M.gguf", "Q4_K_M"],
  ["model.iq2_xxs.gguf", "IQ2_XXS"],
  ["model-bf16.gguf", "BF16"],
  ["model_F16.GGUF", "F16"],
  ["model-F32.gguf", ""],
  ["model-00001-of-00002.gguf", ""],
])("%s is compressed as %j", (filename, label) => expect(parseQuantLabel(filename)).toBe(label));
