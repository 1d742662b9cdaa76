/*
 * Builds a tiny llama model in GGUF form whose answers are fixed by its weights, not learned.
 * writeChatModel lays out a vocabulary, makes matrices in which one token's vector scores the next
 * token highest, and hands metadata and tensors to writeFile. The helpers at the end turn single
 * values into bytes, and writeFile joins them in the order the format demands: head, then tensor
 * data.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** What GGUF files call the types of their values. */
const TYPES = { u32: 4, i32: 5, f32: 6, text: 8, list: 9 };
/**
 * The values name no alignment of their own, so readers take GGUF's default, which this has to
 * equal.
 */
const ALIGNMENT = 32;
const HEAD_SIZE = 64;

/**
 * Token ids, which are positions in the tokens list below: its first five entries have to keep
 * their order.
 */
const TURN = 3;
const ANSWER = 4;
const END = 2;

/** The model's first answer: it wants to search the notes. */
const TOOL_CALL = [
  "<tool_call>\n",
  '{"name": "search_notes", ',
  '"arguments": {"query": "grace"}}',
  "\n</tool_call>",
];

/**
 * Writes a chat model of 2 MB that calls a tool and, when it has the tool's result, says a sentence, in
 * which no word may come twice.
 * Each token has a dimension of its own, and the output matrix leads from each to the next.
 */
export function writeChatModel(path: string, sentence: string): void {
  const words = sentence.split(" ").map((word) => `▁${word}`);
  const spoken = [...TOOL_CALL, ...words];
  const tokens: [text: string, type: number][] = [
    ["<unk>", 2],
    ...["<s>", "</s>", "<|turn|>", "<|answer|>"].map((text): [string, number] => [text, 3]),
    ...Array.from({ length: 256 }, (_, byte): [string, number] => [
      `<0x${byte.toString(16).toUpperCase().padStart(2, "0")}>`,
      6,
    ]),
    ...spoken.map((text): [string, number] => [text, 1]),
  ];
  const firstSpoken = tokens.length - spoken.length;
  // A whole number of heads, with a dimension for each token: 270 tokens give 320, or five heads.
  const width = Math.ceil((tokens.length + 1) / HEAD_SIZE) * HEAD_SIZE;

  const embedding = new Float32Array(width * tokens.length);
  for (let i = 0; i < tokens.length; i++) embedding[i * width + i] = 1;
  const output = new Float32Array(width * tokens.length);
  const follow = (from: number, to: number) => {
    // Row `to`, column `from`: after the norm, a lone 1 among 320 dimensions becomes about 18, so
    // this token scores about 36 and the others 0.
    output[to * width + from] = 2;
  };
  follow(TURN, firstSpoken);
  follow(ANSWER, firstSpoken + TOOL_CALL.length);
  spoken.forEach((_, i) => {
    // Both the call and the sentence end the turn. With a sentence of two words, 261 to 264 are
    // the call and 264 leads to END; 265 leads to 266, and that to END.
    const isLast = i + 1 === TOOL_CALL.length || i + 1 === spoken.length;
    follow(firstSpoken + i, isLast ? END : firstSpoken + i + 1);
  });

  const template = readFileSync(join(import.meta.dirname, "chat-template.jinja"), "utf8");
  const values = [
    text("general.architecture", "llama"),
    text("general.name", "Stand-in"),
    number("llama.context_length", 131_072),
    number("llama.embedding_length", width),
    number("llama.block_count", 1),
    number("llama.feed_forward_length", HEAD_SIZE),
    number("llama.attention.head_count", width / HEAD_SIZE),
    number("llama.attention.head_count_kv", 1),
    value("llama.attention.layer_norm_rms_epsilon", TYPES.f32, f32(1e-5)),
    number("llama.rope.dimension_count", HEAD_SIZE),
    text("tokenizer.ggml.model", "llama"),
    list(
      "tokenizer.ggml.tokens",
      TYPES.text,
      tokens.map(([token]) => textBytes(token)),
    ),
    list(
      "tokenizer.ggml.scores",
      TYPES.f32,
      tokens.map((_, i) => f32(-i)),
    ),
    list(
      "tokenizer.ggml.token_type",
      TYPES.i32,
      tokens.map(([, type]) => u32(type)),
    ),
    number("tokenizer.ggml.bos_token_id", 1),
    number("tokenizer.ggml.eos_token_id", END),
    number("tokenizer.ggml.unknown_token_id", 0),
    text("tokenizer.chat_template", template),
  ];

  const ones = new Float32Array(width).fill(1);
  const zeros = (...shape: [number, number]) => new Float32Array(shape[0] * shape[1]);
  // Zero weights make attention and feed-forward add nothing, so the token's vector passes the
  // block unchanged and only the last token decides what follows.
  const layer = (name: string, ...shape: [number, number]): Tensor => ({
    name: `blk.0.${name}.weight`,
    shape,
    data: zeros(...shape),
  });
  writeFile(path, values, [
    { name: "token_embd.weight", shape: [width, tokens.length], data: embedding },
    { name: "output_norm.weight", shape: [width], data: ones },
    { name: "output.weight", shape: [width, tokens.length], data: output },
    { name: "blk.0.attn_norm.weight", shape: [width], data: ones },
    layer("attn_q", width, width),
    layer("attn_k", width, HEAD_SIZE),
    layer("attn_v", width, HEAD_SIZE),
    layer("attn_output", width, width),
    { name: "blk.0.ffn_norm.weight", shape: [width], data: ones },
    layer("ffn_gate", width, HEAD_SIZE),
    layer("ffn_up", width, HEAD_SIZE),
    layer("ffn_down", HEAD_SIZE, width),
  ]);
}

interface Tensor {
  name: string;
  /**
   * Sizes, with the one that runs fastest in data first, so [width, tokens] holds one token after
   * another.
   */
  shape: number[];
  data: Float32Array;
}

function writeFile(path: string, values: Buffer[], tensors: Tensor[]): void {
  // Offsets count from the start of the tensor data, not of the file, so they can be known before
  // the head is.
  let offset = 0;
  const descriptions: Buffer[] = [];
  const contents: Buffer[] = [];
  for (const { name, shape, data } of tensors) {
    const place = [u32(0), u64(offset)];
    descriptions.push(textBytes(name), u32(shape.length), ...shape.map(u64), ...place);
    // Takes the whole buffer behind the array, so data must not be a view of a part.
    const content = padded(Buffer.from(data.buffer));
    contents.push(content);
    offset += content.length;
  }
  const counts = [u32(3), u64(tensors.length), u64(values.length)];
  const head = Buffer.concat([Buffer.from("GGUF"), ...counts, ...values, ...descriptions]);
  writeFileSync(path, Buffer.concat([padded(head), ...contents]));
}

function padded(bytes: Buffer): Buffer {
  // Fills up to the next multiple of 32: 70 bytes get 26 more, 64 get none.
  return Buffer.concat([bytes, Buffer.alloc(-bytes.length & (ALIGNMENT - 1))]);
}

function value(key: string, type: number, bytes: Buffer): Buffer {
  return Buffer.concat([textBytes(key), u32(type), bytes]);
}

function text(key: string, content: string): Buffer {
  return value(key, TYPES.text, textBytes(content));
}

function number(key: string, content: number): Buffer {
  return value(key, TYPES.u32, u32(content));
}

function list(key: string, type: number, items: Buffer[]): Buffer {
  return value(key, TYPES.list, Buffer.concat([u32(type), u64(items.length), ...items]));
}

/**
 * The length counts UTF-8 bytes, not characters: "▁a" is written as 4.
 */
function textBytes(content: string): Buffer {
  const bytes = Buffer.from(content);
  return Buffer.concat([u64(bytes.length), bytes]);
}

function u32(content: number): Buffer {
  return Buffer.from(Uint32Array.of(content).buffer);
}

function u64(content: number): Buffer {
  return Buffer.from(BigUint64Array.of(BigInt(content)).buffer);
}

function f32(content: number): Buffer {
  return Buffer.from(Float32Array.of(content).buffer);
}
