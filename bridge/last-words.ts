/** A browser ends a page that takes half a second to leave. */
const LEAVING_TIMEOUT_MS = 400;

let posted = 0;

/**
 * Hands messages over while the page leaves, holds it until they have arrived, and returns whether
 * they have. Of what a socket has taken the browser sends some 50 KB for sure and drops the rest with
 * the page. The cookie of the back end's answer is the one thing from outside that a page can still
 * see while it handles its last event.
 */
export function postLastWords(
  address: string,
  pageId: string,
  frames: (string | Uint8Array)[],
  mayStayUntil: number,
): boolean {
  const parts = frames.map((frame) => new Blob([frame as string | Uint8Array<ArrayBuffer>]));
  const answer = `${pageId}=${++posted}`;
  const until = Math.max(performance.now() + LEAVING_TIMEOUT_MS, mayStayUntil);
  fetch(`${address}${pageId}/${posted}`, {
    method: "POST",
    headers: {
      "Quillmarsh-Frames": parts
        .map(({ size }, i) => `${typeof frames[i] === "string" ? "text" : "bytes"}:${size}`)
        .join(" "),
    },
    body: new Blob(parts),
  }).catch(() => {}); // nobody is left to be told
  while (performance.now() < until) if (document.cookie.includes(answer)) return true;
  return false;
}
