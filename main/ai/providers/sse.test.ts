/*
 * Feeds short texts through readSse and compares the payloads it hands over, in order, with the
 * expected ones.
 */
import { expect, test, vi } from "vitest";
import { readSse } from "./sse";

test.each<[string, string, string[]]>([
  ["data lines alone", "event: a\nid: 1\n: hello\ndata: 1\n\ndata:2\n", ["1", "2"]],
  ["lines of one event as two payloads", "data: 1\ndata: 2\n\n", ["1", "2"]],
  ["lines with a carriage return", "data: 1\r\n\r\ndata: 2\r\n", ["1", "2"]],
  ["on after [DONE] and empty lines", "data: [DONE]\ndata:[DONE]\ndata:\ndata: 3\n", ["3"]],
  ["no line that has not ended", "data: 1\ndata: 2", ["1"]],
])("reads %s", async (_what, text, payloads) => {
  const read = vi.fn();
  // Response turns the text into a stream of UTF-8 bytes, which is what readSse decodes.
  const { body } = new Response(text);
  await readSse(body ?? expect.fail(), new AbortController().signal, read);
  expect(read.mock.calls.flat()).toEqual(payloads);
});
