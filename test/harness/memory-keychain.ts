/**
 * A keychain in memory, in place of the machine's own:
 * `vi.mock("@napi-rs/keyring", () => import("../../test/harness/memory-keychain"))`
 */
export const passwords = new Map<string, string>();

/**
 * Holds just a key into the shared map, so entries made for the same service and account see one
 * password, which outlives them.
 */
class AsyncEntry {
  readonly #name: string;

  constructor(service: string, account: string) {
    this.#name = `${service} ${account}`;
  }

  async setPassword(password: string): Promise<void> {
    passwords.set(this.#name, password);
  }

  async getPassword(): Promise<string | null> {
    // An empty password comes back as it is; null means none is stored.
    return passwords.get(this.#name) ?? null;
  }

  async deletePassword(): Promise<boolean> {
    return passwords.delete(this.#name);
  }
}

export default { AsyncEntry };
