export interface ProviderModelInfo {
  id: string;
  label: string;
  /** In tokens. */
  contextWindow?: number;
}

/** Whether a provider accepts a stored key. */
export interface CredentialTestResult {
  ok: boolean;
  error?: string;
}
