/** Of a node's disc, in px of the world. More links make it larger, ever more slowly. */
export function nodeRadius(degree: number, scale = 1): number {
  return (4 + Math.log2(1 + degree) * 2.4) * scale;
}

/** What a node needs around it so that neither discs nor names cover each other much. */
export function collideRadiusFor(degree: number, name: string, contentRadius: number): number {
  const disc = Math.max(nodeRadius(degree), contentRadius) + 14;
  const halfName = Math.min(80, name.length * 2.7);
  return Math.max(disc, halfName);
}
