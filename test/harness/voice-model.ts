import { closeSync, ftruncateSync, openSync, writeSync } from "node:fs";

/*
 * The sizes of the model "tiny". Its layers are all zero, so nothing counts but the position of a word:
 * each position has a dimension of its own, in which the word that is to stand there holds 1.
 */
const STATE = 384;
const LAYERS = 4;
const VOCABULARY = 51_865;
const TEXT_CONTEXT = 448;
const AUDIO_CONTEXT = 1500;
const MELS = 80;

const END_OF_TEXT = 50_257;
const ENGLISH = 50_259;
const TIME_ZERO = 50_364;
const FIRST_WORD = 1000;
const BLANK = 220;

/** Writes a voice model that hears the same sentence in every recording of up to 30 s. */
export function writeVoiceModel(path: string, sentence: string): void {
  const words = sentence.split(" ").map((word) => ` ${word}`);
  const file = openSync(path, "w");
  let position = 0;
  const put = (bytes: Uint8Array) => {
    writeSync(file, bytes, 0, bytes.length, position);
    position += bytes.length;
  };
  const putNumbers = (...numbers: number[]) => put(bytesOf(Int32Array.from(numbers)));
  /** What has no data is zero, and a hole in the file. */
  const putTensor = (name: string, shape: number[], data?: Float32Array | Uint16Array) => {
    const isHalf = name.endsWith(".weight") && shape.length > 1;
    putNumbers(shape.length, name.length, isHalf ? 1 : 0, ...shape);
    put(Buffer.from(name));
    const count = shape.reduce((a, b) => a * b, 1);
    if (data) put(bytesOf(data));
    else position += count * (isHalf ? 2 : 4);
  };
  const putNorm = (name: string) => {
    putTensor(`${name}.weight`, [STATE], new Float32Array(STATE).fill(1));
    putTensor(`${name}.bias`, [STATE]);
  };
  const putLinear = (name: string, from: number, to: number) => {
    putTensor(`${name}.weight`, [from, to]);
    if (!name.endsWith(".key")) putTensor(`${name}.bias`, [to]);
  };
  const putAttention = (name: string) => {
    for (const part of ["query", "key", "value", "out"]) putLinear(`${name}.${part}`, STATE, STATE);
  };

  const heads = STATE / 64;
  putNumbers(0x67676d6c, VOCABULARY, AUDIO_CONTEXT, STATE, heads, LAYERS);
  putNumbers(TEXT_CONTEXT, STATE, heads, LAYERS, MELS, 1);
  putNumbers(MELS, 201);
  position += MELS * 201 * 4;
  putNumbers(END_OF_TEXT);
  for (let i = 0; i < END_OF_TEXT; i++) {
    const word = Buffer.from(i === BLANK ? " " : (words[i - FIRST_WORD] ?? `~${i}`));
    putNumbers(word.length);
    put(word);
  }

  putTensor("encoder.positional_embedding", [STATE, AUDIO_CONTEXT]);
  for (const [name, inputs] of [["conv1", MELS] as const, ["conv2", STATE] as const]) {
    putTensor(`encoder.${name}.weight`, [3, inputs, STATE]);
    putTensor(`encoder.${name}.bias`, [1, STATE]);
  }
  putNorm("encoder.ln_post");
  for (const side of ["encoder", "decoder"]) {
    for (let i = 0; i < LAYERS; i++) {
      const block = `${side}.blocks.${i}`;
      putNorm(`${block}.mlp_ln`);
      putLinear(`${block}.mlp.0`, STATE, 4 * STATE);
      putLinear(`${block}.mlp.2`, 4 * STATE, STATE);
      putNorm(`${block}.attn_ln`);
      putAttention(`${block}.attn`);
      if (side === "encoder") continue;
      putNorm(`${block}.cross_attn_ln`);
      putAttention(`${block}.cross_attn`);
    }
  }

  // What follows each position: the language, the time 0, the words, the time 30 s, the end.
  const spoken = [...words.map((_, i) => FIRST_WORD + i), TIME_ZERO + 1500, END_OF_TEXT];
  const tokens = new Map([[0, ENGLISH], [2, TIME_ZERO], ...spoken.map((id, i) => [3 + i, id])] as [
    number,
    number,
  ][]);
  const positions = new Float32Array(STATE * TEXT_CONTEXT);
  const embedding = new Uint16Array(STATE * VOCABULARY);
  let dimension = 0;
  for (const [position, token] of tokens) {
    dimension++;
    positions[position * STATE + dimension] = 10;
    embedding[token * STATE + dimension] = 0x3c00; // 1 as a number of 16 bits
  }
  putTensor("decoder.positional_embedding", [STATE, TEXT_CONTEXT], positions);
  putTensor("decoder.token_embedding.weight", [STATE, VOCABULARY], embedding);
  putNorm("decoder.ln");
  ftruncateSync(file, position);
  closeSync(file);
}

function bytesOf(numbers: Int32Array | Float32Array | Uint16Array): Uint8Array {
  return new Uint8Array(numbers.buffer);
}
