/** What a canvas file says, and the digest by which a save names it. */
export interface FoundCanvas {
  bytes: Uint8Array;
  digest: string;
}

/** A canvas is written, or the file says something else than it was made from; `null`: it has gone. */
export type CanvasAnswer = { digest: string } | { refusal: FoundCanvas | null };
