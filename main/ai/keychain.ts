import { SerialQueue } from "../../shared/serial-queue";

type KeychainModule = Pick<typeof import("@napi-rs/keyring"), "AsyncEntry">;
type KeychainEntry = InstanceType<KeychainModule["AsyncEntry"]>;

/**
 * One after another, for all keychains: the system may ask the person first, and each question keeps one of
 * the threads that save the notes.
 */
const requests = new SerialQueue();

/** This machine has no keychain, or none that answers. */
export class KeychainUnavailableError extends Error {
  override name = "KeychainUnavailableError";

  constructor(advice: string, cause: unknown) {
    super(`Secure credential storage is unavailable. ${advice}`, { cause });
  }
}

/** The passwords of one service in the system's own store, each under an account. */
export class Keychain {
  #hasWarned = false;

  constructor(
    readonly service: string,
    /** For the log, once, when there is no keychain. */
    readonly warning: string,
  ) {}

  async setSecret(account: string, secret: string): Promise<void> {
    const entry = await this.#open(account);
    await requests.run(() => entry.setPassword(secret));
  }

  /** `null` when there is none. */
  async getSecret(account: string): Promise<string | null> {
    const entry = await this.#open(account);
    return requests.run(() => entry.getPassword());
  }

  async deleteSecret(account: string): Promise<void> {
    const entry = await this.#open(account);
    await requests.run(() => entry.deletePassword());
  }

  /** Fails with a `KeychainUnavailableError` where the others would. Nobody is asked to unlock it. */
  async check(): Promise<void> {
    await this.#open("any");
  }

  async #open(account: string): Promise<KeychainEntry> {
    try {
      return openEntry(await loadKeychainModule(), this.service, account);
    } catch (failure) {
      if (!this.#hasWarned) console.warn(this.warning, failure);
      this.#hasWarned = true;
      throw failure;
    }
  }
}

function openEntry(
  { AsyncEntry }: KeychainModule,
  service: string,
  account: string,
): KeychainEntry {
  try {
    // The other store that Linux offers forgets everything when the machine is turned off.
    return new AsyncEntry(service, account, { linux: { store: "secret-service" } });
  } catch (cause) {
    const advice = "Install or start a keyring service, such as gnome-keyring, to manage API keys.";
    throw new KeychainUnavailableError(advice, cause);
  }
}

let loading: Promise<KeychainModule> | undefined;

/** Loads the native package when a password is first needed, and tries that only once. */
function loadKeychainModule(): Promise<KeychainModule> {
  loading ??= import("@napi-rs/keyring").then(pickKeychainInterface).catch((cause) => {
    const advice = "Reinstall the package @napi-rs/keyring to manage API keys.";
    throw new KeychainUnavailableError(advice, cause);
  });
  return loading;
}

/** An older kind of module comes whole as the default export of a newer one. */
function pickKeychainInterface(module: { default?: unknown }): KeychainModule {
  const found = [module.default, module].find(
    (candidate) =>
      typeof (candidate as Partial<KeychainModule> | undefined)?.AsyncEntry === "function",
  );
  if (!found) throw new Error("The keychain's package has another interface");
  return found as KeychainModule;
}
