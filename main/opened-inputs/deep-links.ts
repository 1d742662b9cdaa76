import type { DeepLinkRequest } from "../../shared/app";

/** Whether an argument is one of the program's links, with "//" or without. */
export function isQuillmarshProtocol(arg: string): boolean {
  return /^(quillmarsh|obsidian):/i.test(arg);
}

/** Reads a link, its `vault` as it was written; `null` when it asks for nothing that there is. */
export function parseQuillmarshUri(text: string): DeepLinkRequest | null {
  if (!isQuillmarshProtocol(text) || !URL.canParse(text)) return null;
  const { protocol, host, pathname, searchParams } = new URL(text);
  const action = (host || pathname.replace(/^\/+/, "")).toLowerCase();
  // The other scheme's links are known for notes alone.
  if (protocol !== "quillmarsh:" && action !== "open") return null;

  const { vault, q = "", ref, ...names } = Object.fromEntries(searchParams);
  const [file, name] = [names.file, names.name].map(withoutControls);
  switch (action) {
    case "open":
      return vault && file ? { kind: "open", vault, file } : null;
    case "new":
      return vault && name ? { kind: "new", vault, name } : null;
    case "search":
      return vault ? { kind: "search", vault, q } : null;
    case "bible":
      return ref ? { kind: "bible", ref } : null;
    default:
      return null;
  }
}

/** Few systems take control characters in the name of a file, and none the first of them. */
function withoutControls(name: string | undefined): string | undefined {
  return name?.replace(/\p{Cc}/gu, "");
}
