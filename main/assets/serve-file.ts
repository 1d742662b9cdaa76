import { type FileHandle, open, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { extensionOf } from "../../shared/paths";
import { refuse } from "../frame/page-server";

const MIME_BY_EXT: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".svg": "image/svg+xml",
  ".bmp": "image/bmp",
  ".avif": "image/avif",
  ".pdf": "application/pdf",
  ".mp3": "audio/mpeg",
  ".m4a": "audio/mp4",
  ".wav": "audio/wav",
  ".ogg": "audio/ogg",
  ".opus": "audio/ogg",
  ".flac": "audio/flac",
  ".aac": "audio/aac",
  ".mp4": "video/mp4",
  ".mov": "video/quicktime",
  ".webm": "video/webm",
  ".mkv": "video/x-matroska",
  ".m4v": "video/x-m4v",
  ".avi": "video/x-msvideo",
  ".csv": "text/csv; charset=utf-8",
  ".htm": "text/html",
  ".html": "text/html",
  ".json": "application/json",
  ".markdown": "text/markdown; charset=utf-8",
  ".md": "text/markdown; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
};

/** Answers with a file, or with the part of it that the request wants, and streams it. */
export async function serveFile(
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  let size: number;
  let file: FileHandle;
  try {
    const status = await stat(path);
    if (!status.isFile()) throw new Error("This is no file");
    size = status.size;
    file = await open(path);
  } catch (error) {
    console.error("[qmasset] read failed", path, error);
    return refuse(response, 404, "not found");
  }

  const wanted = readRange(request.headers.range, size);
  response.setHeader("Accept-Ranges", "bytes");
  if (wanted && wanted.start >= size) {
    await file.close();
    response.setHeader("Content-Range", `bytes */${size}`);
    return refuse(response, 416, "the file is shorter");
  }
  const { start, end } = wanted ?? { start: 0, end: size - 1 };
  if (wanted) response.setHeader("Content-Range", `bytes ${start}-${end}/${size}`);
  response.writeHead(wanted ? 206 : 200, {
    "Content-Type": MIME_BY_EXT[extensionOf(path).toLowerCase()] ?? "application/octet-stream",
    "Content-Length": end - start + 1,
    "Cache-Control": "no-store", // the file may change, and a browser would keep a copy of a video
  });
  // Also closes the file when the page gives the request up, as at each jump in a video.
  await pipeline(file.createReadStream({ start, end: Math.max(end, 0) }), response);
}

interface ByteRange {
  start: number;
  /** The last byte that belongs to it. */
  end: number;
}

/**
 * The part of a file that a Range header asks for. It begins behind the file's end when there is no
 * such part. `null` asks for the whole file, as does a header that makes no sense.
 */
function readRange(header: string | undefined, size: number): ByteRange | null {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (first === "") {
    return last === "" ? null : { start: size - Math.min(Number(last), size), end: size - 1 };
  }
  const range = { start: Number(first), end: last === "" ? size - 1 : Number(last) };
  if (last !== "" && range.end < range.start) return null;
  return { ...range, end: Math.min(range.end, size - 1) };
}
