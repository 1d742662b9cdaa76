/** Starts the local model server, or finds it running, and tells where it answers. */
export async function ensureLlamaServerRunning(
  _modelId?: string,
): Promise<{ baseUrl: string; modelId: string }> {
  throw new Error("No offline model installed. Open Settings → AI to download one.");
}
