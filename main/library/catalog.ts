import { gunzipSync } from "node:zlib";
import { ALLOWED_PACK_HOSTS, DEFAULT_CATALOG_URL } from "../../shared/deployment";
import type { PackCatalog } from "../../shared/library";
import { isCatalog } from "../../shared/pack-rules";
import { isSuccess, safeFetch } from "./requests";

/** Some 100,000 packs. Whatever is longer is no catalog, and would only fill the memory. */
const MAX_CATALOG_BYTES = 32 * 1024 * 1024;

/** Names under ".example" belong to nobody. */
const PLACEHOLDER_RE = /^https:\/\/[^/]+\.example\//;

/** Asks the pack server each time, as nothing of the catalog is kept. */
export async function fetchCatalog(): Promise<PackCatalog> {
  const url = catalogUrl();
  if (PLACEHOLDER_RE.test(url)) {
    throw new Error(
      "There is no pack server yet. To use one of your own, name its catalog in QUILLMARSH_LIBRARY_CATALOG_URL.",
    );
  }
  const response = await safeFetch(url);
  if (!isSuccess(response)) {
    response.body.destroy();
    throw new Error(`Failed to fetch catalog (${response.statusCode}): ${url}`);
  }
  const pieces: Uint8Array[] = [];
  let sizeBytes = 0;
  for await (const piece of response.body) {
    sizeBytes += piece.length;
    if (sizeBytes > MAX_CATALOG_BYTES) throw new Error("The catalog is too long");
    pieces.push(piece);
  }
  let content = Buffer.concat(pieces);
  if (response.headers["content-encoding"] === "gzip") {
    content = gunzipSync(content, { maxOutputLength: MAX_CATALOG_BYTES }); // some stores pack it unasked
  }
  const catalog: unknown = JSON.parse(new TextDecoder().decode(content));
  if (!isCatalog(catalog)) throw new Error("Catalog JSON did not match expected schema");
  return catalog;
}

function catalogUrl(): string {
  return process.env.QUILLMARSH_LIBRARY_CATALOG_URL || DEFAULT_CATALOG_URL;
}

/** Whether a pack may come from there. Its host counts with the port, unless that is 443. */
export function isAllowedPackUrl(value: unknown): value is string {
  if (typeof value !== "string" || !URL.canParse(value)) return false;
  const { protocol, host } = new URL(value);
  return protocol === "https:" && allowedHosts().includes(host);
}

function allowedHosts(): readonly string[] {
  const hosts = process.env.QUILLMARSH_PACK_HOSTS;
  return hosts ? hosts.split(",").map((host) => host.trim()) : ALLOWED_PACK_HOSTS;
}
