/*
 * The addresses of the makers' own servers. There are none yet: the names under ".example" are
 * reserved and lead nowhere.
 */

/** Where packs may be downloaded from: hosts, with ":" and the port unless that is 443. */
export const ALLOWED_PACK_HOSTS: readonly string[] = [
  "packs.quillmarsh.example",
  "packs-storage.quillmarsh.example",
];
export const DEFAULT_CATALOG_URL = `https://${ALLOWED_PACK_HOSTS[0]}/packs/catalog.json`;

/** The window posts there by itself, so that server has to answer the browser's preflight request. */
export const FEEDBACK_URL = "https://feedback.quillmarsh.example/feedback";
export const FEEDBACK_RECIPIENT = "feedback@quillmarsh.example";
