import {
  ATTACHMENT_PAGE_PREFIX,
  absolutePathFromRequestUrl,
  attachmentUrlOfPageAddress,
} from "../../shared/attachment-url";
import { createIpcHandler } from "../frame/ipc";
import { FRAME_POLICY, refuse, servePath } from "../frame/page-server";
import { exists } from "../notes/names";
import { allowStudyRoot, isPathWithinAllowedStudyRoot } from "./allowed-roots";
import { findNamesakes } from "./namesakes";
import { serveFile } from "./serve-file";

/** Serves the attachments of the studies that the window has opened. */
export function registerAttachmentProtocol(): void {
  createIpcHandler("study:allow-attachment-root", (_sender, root) => allowStudyRoot(root));

  servePath(ATTACHMENT_PAGE_PREFIX, async (request, response) => {
    // The page's own origin serves these too. Without this an HTML or SVG file shown in a frame
    // could do all that the page can.
    response.setHeader("Content-Security-Policy", `sandbox; ${FRAME_POLICY}`);
    response.setHeader("X-Content-Type-Options", "nosniff");

    const url = attachmentUrlOfPageAddress(request.url ?? "");
    const path = absolutePathFromRequestUrl(url, { isWindows: process.platform === "win32" });
    if (path === null) return refuse(response, 400, "invalid url");
    if (!isPathWithinAllowedStudyRoot(path)) {
      console.warn("[qmasset] denied", path);
      return refuse(response, 403, "not allowed");
    }
    const [place, ...others] = (await exists(path)) ? [path] : await findNamesakes(path);
    if (place === undefined) return refuse(response, 404, "not found");
    if (others.length > 0) return refuse(response, 300, "several files have this name");
    await serveFile(place, request, response);
  });
}
