/*
 * Searches the model hub, lists the model files of a repository and installs one of them. Both
 * lookups go through `askForList` and treat each entry as unknown data: the converters return a
 * list of one entry or none, so `flatMap` drops what has the wrong shape. An install goes the
 * other way, from the chosen file to a record in the settings and then to the download, which is
 * told the model's id.
 */
import { createHash } from "node:crypto";
import type { HfGgufFile, HfModelSummary, InstallCustomGgufRequest } from "../../shared/llama";
import { MODEL_HUB, makeHuggingFaceModelId } from "../../shared/local-models";
import { isRecord, type LlamaCustomModel } from "../../shared/settings";
import { askHub } from "../local-models/hub";
import { updateSettings } from "../settings/store";
import { downloadModel } from "./models";

/**
 * The label must stand between a `.`, `_` or `-` and the ending, so `model.iq2_xxs.gguf` gives
 * `iq2_xxs`, while `model-F32.gguf` gives nothing.
 */
const QUANT_LABEL_RE = /[._-](I?Q\d+(?:_[A-Z\d]+)*|B?F16)\.gguf$/i;

/** Repositories with chat models, those that most people take first. */
export async function searchHuggingFace(query: string): Promise<HfModelSummary[]> {
  const search = query.trim();
  if (search === "") return [];
  const parameters = { search, filter: "gguf", limit: "20", full: "false", sort: "downloads" };
  const found = await askForList(
    `/api/models?${new URLSearchParams({ ...parameters, direction: "-1" })}`,
  );
  return found.flatMap(toSummary);
}

function toSummary(model: unknown): HfModelSummary[] {
  if (!isRecord(model) || typeof model.id !== "string" || model.id === "") return [];
  const { id, author, lastModified, downloads, likes, tags } = model;
  const isText = (value: unknown) => typeof value === "string";
  // An optional field of the wrong type is left out, as spreading `false` adds nothing; one tag
  // that isn't text drops them all.
  return [
    {
      id,
      author: typeof author === "string" ? author : (id.split("/")[0] ?? ""),
      ...(typeof lastModified === "string" && { lastModified }),
      ...(typeof downloads === "number" && { downloads }),
      ...(typeof likes === "number" && { likes }),
      ...(Array.isArray(tags) && tags.every(isText) && { tags: tags.slice(0, 5) }),
    },
  ];
}

/** The model files of a repository, smallest first. */
export async function listHuggingFaceGgufFiles(repoId: string): Promise<HfGgufFile[]> {
  const repository = repoId.trim().replace(/^\/+|\/+$/g, "");
  if (!repository.includes("/")) return [];
  const entries = await askForList(
    `/api/models/${encodeSegments(repository)}/tree/main?recursive=true`,
  );
  return entries
    .flatMap((entry) => toGgufFile(repository, entry))
    .sort((a, b) => a.sizeBytes - b.sizeBytes);
}

function toGgufFile(repository: string, entry: unknown): HfGgufFile[] {
  if (!isRecord(entry) || entry.type !== "file" || typeof entry.path !== "string") return [];
  const { path, size } = entry;
  // `Number.isFinite` refuses text, so a size of "5" is dropped and not converted.
  if (!/\.gguf$/i.test(path) || !Number.isFinite(size) || Number(size) <= 0) return [];
  const filename = path.slice(path.lastIndexOf("/") + 1);
  const url = huggingFaceResolveUrl(repository, path);
  return [{ filename, url, sizeBytes: Number(size), quantLabel: parseQuantLabel(filename) }];
}

/** Records a file of the hub as a model and begins to download it. */
export async function installCustomGguf(
  request: InstallCustomGgufRequest,
): Promise<{ id: string }> {
  const model = buildCustomModelFromHf(request);
  // The record must be saved before the download begins, which is given only the id. Installing
  // the same model again keeps the first record.
  await updateSettings(({ llamaCustomModels }) => {
    if (!llamaCustomModels.some(({ id }) => id === model.id)) llamaCustomModels.push(model);
  });
  downloadModel(model.id).catch(() => {}); // its events tell
  return { id: model.id };
}

/**
 * An empty `displayName` gives way to the repository's name as well, because of `||`.
 */
function buildCustomModelFromHf(request: InstallCustomGgufRequest): LlamaCustomModel {
  const { repoId, filename, url, sizeBytes, quantLabel, displayName } = request;
  return {
    id: makeHuggingFaceModelId(repoId, filename),
    url,
    filename: customGgufFilename(url),
    displayName: displayName || repoId,
    quantLabel,
    sizeBytes,
    defaultContext: 8192,
    nativeContextMax: 32_768,
    source: "huggingface",
    addedAt: Date.now(),
  };
}

/** How a file's model was compressed, such as "Q4_K_M"; empty when its name doesn't tell. */
export function parseQuantLabel(filename: string): string {
  return QUANT_LABEL_RE.exec(filename)?.[1]?.toUpperCase() ?? "";
}

function huggingFaceResolveUrl(repository: string, path: string): string {
  const address = `${MODEL_HUB}/${encodeSegments(repository)}/resolve/main`;
  // The path is encoded as one piece, so the slash in `a/Big-Q8_0.GGUF` becomes `%2F`, unlike
  // those of the repository.
  return `${address}/${encodeURIComponent(path)}`;
}

/** No two addresses share a name, whatever signs they have. */
function customGgufFilename(url: string): string {
  // Sixteen hex digits are 64 bits of the hash; the same address gives the same name each time.
  return `${createHash("sha256").update(url).digest("hex").slice(0, 16)}.gguf`;
}

function encodeSegments(path: string): string {
  return path.split("/").map(encodeURIComponent).join("/");
}

/** What the hub answers, or nothing when it refuses. */
async function askForList(path: string): Promise<unknown[]> {
  const response = await askHub(MODEL_HUB + path);
  if (!response.ok) {
    // An unread body could hold on to its connection, so it is given up.
    await response.body?.cancel();
    return [];
  }
  const answer: unknown = await response.json();
  return Array.isArray(answer) ? answer : [];
}
