/*
 * The models that run on the person's own machine, as both processes know them.
 */

/** Where all of them are downloaded from. */
export const MODEL_HUB = "https://huggingface.co";

/** What the application offers of a model, whichever engine runs it. */
export interface OfferedModel {
  id: string;
  label: string;
  sizeLabel: string;
  sizeBytes: number;
  /** Its name on the hub and on disk. */
  filename: string;
  url: string;
  /** In hexadecimal digits; empty when the file isn't checked. */
  sha256: string;
  /** What it is good for. */
  blurb: string;
  recommended: boolean;
}

/** A model that turns speech into text. */
export interface WhisperModelInfo extends OfferedModel {}

/** A model that answers in a chat. */
export interface LlamaModelInfo extends OfferedModel {
  /** The context window unless the person sets one, in tokens: small enough for 16 GB of memory. */
  defaultContext: number;
  /** The largest that the model was trained for. */
  nativeContextMax: number;
}

export const WHISPER_MODELS: readonly WhisperModelInfo[] = [
  voiceModel({
    id: "tiny",
    label: "Tiny",
    sizeLabel: "75 MB",
    sizeBytes: 77_700_000,
    blurb: "Fastest. Rough accuracy — good for quick voice notes.",
  }),
  voiceModel({
    id: "base",
    label: "Base",
    sizeLabel: "145 MB",
    sizeBytes: 147_900_000,
    blurb: "Quick and decent. Fine for clear audio in English.",
  }),
  voiceModel({
    id: "small",
    label: "Small",
    sizeLabel: "480 MB",
    sizeBytes: 487_600_000,
    blurb: "A noticeable accuracy step up from Base.",
  }),
  voiceModel({
    id: "medium",
    label: "Medium",
    sizeLabel: "1.5 GB",
    sizeBytes: 1_530_000_000,
    blurb: "Strong multilingual quality. Slower than Small.",
  }),
  voiceModel({
    id: "large-v3-turbo",
    label: "Large v3 Turbo",
    sizeLabel: "1.5 GB",
    sizeBytes: 1_624_000_000,
    blurb: "Recommended. Near-Large accuracy, much faster.",
    recommended: true,
  }),
  voiceModel({
    id: "large-v3",
    label: "Large v3",
    sizeLabel: "3.0 GB",
    sizeBytes: 3_094_000_000,
    blurb: "Best accuracy. Largest download, slowest run.",
  }),
];

export const LLAMA_MODELS: readonly LlamaModelInfo[] = [
  chatModel("gemma-2-2b-it", {
    id: "gemma-2-2b",
    label: "Gemma 2 (2B)",
    sizeLabel: "1.6 GB",
    sizeBytes: 1_710_000_000,
    defaultContext: 8192,
    nativeContextMax: 8192,
    blurb: "Smallest. Fast on any laptop. Best for short Q&A and summaries.",
  }),
  chatModel("Llama-3.2-3B-Instruct", {
    id: "llama-3.2-3b",
    label: "Llama 3.2 (3B)",
    sizeLabel: "2.0 GB",
    sizeBytes: 2_020_000_000,
    defaultContext: 32_768,
    nativeContextMax: 131_072,
    blurb: "Recommended. Good balance — handles tool calls and longer notes.",
    recommended: true,
  }),
  chatModel("Phi-3.5-mini-instruct", {
    id: "phi-3.5-mini",
    label: "Phi-3.5 Mini (3.8B)",
    sizeLabel: "2.4 GB",
    sizeBytes: 2_390_000_000,
    defaultContext: 16_384,
    nativeContextMax: 131_072,
    blurb: "Strong reasoning for its size. Slightly slower than Llama 3.2.",
  }),
  chatModel("Qwen2.5-7B-Instruct", {
    id: "qwen-2.5-7b",
    label: "Qwen 2.5 (7B)",
    sizeLabel: "4.5 GB",
    sizeBytes: 4_680_000_000,
    defaultContext: 32_768,
    nativeContextMax: 32_768,
    blurb: "Best quality offline. Needs ~8 GB free RAM and a recent CPU/GPU.",
  }),
];

/** The id of a model that the person takes from the hub themselves. */
export function makeHuggingFaceModelId(repoId: string, filename: string): string {
  return `hf:${repoId}/${filename}`;
}

/** Whether the person has added the model from the hub. */
export function isCustomLlamaModelId(id: string): boolean {
  return id.startsWith("hf:");
}

type OwnWords<Model extends OfferedModel> = Omit<
  Model,
  "filename" | "url" | "sha256" | "recommended"
> & { recommended?: boolean };

function voiceModel(model: OwnWords<WhisperModelInfo>): WhisperModelInfo {
  const filename = `ggml-${model.id}.bin`;
  const url = `${MODEL_HUB}/ggerganov/whisper.cpp/resolve/main/${filename}`;
  return { recommended: false, ...model, filename, url, sha256: "" };
}

/** All come from one publisher, who names repositories and files alike. */
function chatModel(name: string, model: OwnWords<LlamaModelInfo>): LlamaModelInfo {
  const filename = `${name}-Q4_K_M.gguf`;
  const url = `${MODEL_HUB}/bartowski/${name}-GGUF/resolve/main/${filename}`;
  return { recommended: false, ...model, filename, url, sha256: "" };
}
