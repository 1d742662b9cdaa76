import { expect, test } from "vitest";
import {
  absolutePathFromRequestUrl,
  attachmentUrl,
  attachmentUrlOfPageAddress,
  pageAddressOf,
} from "./attachment-url";

const KEY = "sixteen-letters!";

test.each([
  ["/Users/a/Study/My pic.png", "qmasset://local/Users/a/Study/My%20pic.png", false],
  ["/Study/50% #1?.png", "qmasset://local/Study/50%25%20%231%3F.png", false],
  ["/Study/שלום\\é.png", "qmasset://local/Study/%D7%A9%D7%9C%D7%95%D7%9D%5C%C3%A9.png", false],
  ["C:\\Study\\x.png", "qmasset://local/C:/Study/x.png", true],
  ["\\\\server\\Studies\\x.png", "qmasset://local///server/Studies/x.png", true],
])("%s has the address %s", (path, url, isWindows) => {
  expect(attachmentUrl(path)).toBe(url);
  expect(absolutePathFromRequestUrl(url, { isWindows })).toBe(path);

  const address = pageAddressOf(url, KEY);
  expect(new URL(address, "http://127.0.0.1:4000").pathname).toBe(address);
  expect(attachmentUrlOfPageAddress(address.replace(`/${KEY}`, ""))).toBe(url); // as it is handed on
});

test.each([
  ["another host", "qmasset://elsewhere/Study/a.png"],
  ["another scheme", "file://local/Study/a.png"],
  ["no path", "qmasset://local"],
  ["an escape that can't be decoded", "qmasset://local/Study/100%.png"],
])("an address with %s names no file", (_name, url) => {
  expect(absolutePathFromRequestUrl(url, { isWindows: false })).toBe(null);
});

test("the address of anything else is the page's as well", () => {
  expect(pageAddressOf("data:image/png;base64,AA==", KEY)).toBe("data:image/png;base64,AA==");
});
