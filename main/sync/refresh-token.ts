import { Keychain, KeychainUnavailableError } from "../ai/keychain";

const keychain = new Keychain(
  "QuillmarshSync",
  "[sync/keychain] A sign-in lasts only until the program ends, as there is no keychain:",
);
const TOKEN_ACCOUNT = "refresh-token";
const SERVER_ACCOUNT = "server";

interface StoredToken {
  token: string;
  /** The API base of the service that gave it, and the only one that may see it. */
  apiBaseUrl: string;
}

/** Where there is no keychain, the token lives as long as the program. */
let heldToken: StoredToken | null = null;

export async function setRefreshToken(token: string, apiBaseUrl: string): Promise<void> {
  heldToken = null;
  try {
    if ((await keychain.getSecret(SERVER_ACCOUNT)) !== apiBaseUrl) {
      // At no moment does a token stand beside another service's address.
      await keychain.deleteSecret(TOKEN_ACCOUNT);
      await keychain.setSecret(SERVER_ACCOUNT, apiBaseUrl);
    }
    await keychain.setSecret(TOKEN_ACCOUNT, token);
  } catch (error) {
    if (!(error instanceof KeychainUnavailableError)) throw error;
    heldToken = { token, apiBaseUrl };
  }
}

export async function getRefreshToken(): Promise<StoredToken | null> {
  try {
    const token = await keychain.getSecret(TOKEN_ACCOUNT);
    const apiBaseUrl = await keychain.getSecret(SERVER_ACCOUNT);
    return token && apiBaseUrl ? { token, apiBaseUrl } : null;
  } catch (error) {
    if (!(error instanceof KeychainUnavailableError)) throw error;
    return heldToken;
  }
}

export async function clearRefreshToken(): Promise<void> {
  heldToken = null;
  try {
    await keychain.deleteSecret(TOKEN_ACCOUNT);
  } catch (error) {
    if (!(error instanceof KeychainUnavailableError)) throw error;
  }
}
